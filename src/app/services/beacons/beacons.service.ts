import { computed, inject, Injectable, signal } from '@angular/core';

import { type Beacon, Beacons } from '../../platform/beacons';
import { Device } from '../../platform/device';
import { Sounds } from '../../platform/sounds';
import { Store } from '../../platform/store';
import { BackgroundService } from '../background/background.service';
import { DbService } from '../db/db.service';
import { log } from '../log';
import { ModuleStart } from '../start/module-start.service';
import { NearbyActivities } from './nearby-activities.service';
import { NearbyNotice } from './nearby-notice.service';
import { type BeaconLocation, getBeacons, locationOf, uuidsOf, silent } from './ranging';
import { due } from './rest';

/** How often it looks for locations that are out of range by now. */
const CHECK = 5000;
/** Where the server wasn't reached, it is asked again after this time (ms). */
const PATIENCE = 30_000;

interface Sighting {
  /** When the beacon was heard last. */
  time: number;
  /** Ends the question to the server. */
  readonly left: AbortController;
  /** When to ask the server again, if it hasn't answered. */
  again?: number;
}

/** Knows by their beacons which of the account's locations are in range. */
@Injectable({ providedIn: 'root' })
export class BeaconsService {
  readonly #activities = inject(NearbyActivities);
  readonly #background = inject(BackgroundService);
  readonly #beacons = inject(Beacons);
  readonly #db = inject(DbService);
  readonly #notice = inject(NearbyNotice);
  readonly #onIos = inject(Device).kind === 'ios';
  readonly #sounds = inject(Sounds);
  readonly #store = inject(Store);

  /** The locations that have a beacon. */
  readonly BeaconsArray = signal<readonly BeaconLocation[]>([]);
  /** Ids of those in range now. */
  readonly ActiveSortIds = signal<readonly number[]>([]);
  readonly #inRange = new Map<number, Sighting>();
  /** Nobody knows what the server has for one of them. */
  readonly unanswered = signal(false);

  /** Open activities of this device that take place at them. */
  readonly lokal = computed(() =>
    this.#activities.MeldungListeLokal().filter(({ ref }) => this.ActiveSortIds().includes(ref)),
  );
  /** With those that only the server has. */
  readonly totalakts = computed(() => this.#activities.total() + this.lokal().length);

  /** A sound tells of new ones. */
  readonly useTon = signal(Number.parseInt(this.#store.get('useTon') || '1') === 1);
  /** On iOS: beacons rest while the app is in the background. Acts from the next start on. */
  readonly useMonitoring = signal(
    this.#onIos && Number.parseInt(this.#store.get('useMonitoring') ?? '') === 1,
  );

  /** Runs while beacons are listened to. */
  #timer?: ReturnType<typeof setInterval>;
  #checked = 0;
  /** Ends with whether the device listens by now. */
  #listening = Promise.resolve(false);
  /** Not while they may be replaced. */
  #knowsLocations = false;
  /** `useMonitoring` as it was at the start. */
  #monitoring = false;

  constructor() {
    // the tables are there by then
    void inject(ModuleStart)
      .started.then(() => this.#start())
      .catch((error) => log('beacons', error));
  }

  async #start(): Promise<void> {
    this.#beacons.reports.subscribe((seen) => this.#range(seen));
    this.#monitoring = this.useMonitoring();
    if (this.#monitoring) await this.#background.enablingbg(true);
    this.#background.appinBackgroundObservable.subscribe(() => this.#adapt());
    await this.startBeacons();
  }

  /** Reads the locations anew and listens to their beacons, if there are any. Never fails. */
  async startBeacons(): Promise<void> {
    const locations = await getBeacons(this.#db).catch((error) => {
      log('Error getBeacons', error);
      return [];
    });
    // whatever listens already does so for the old ones
    if (this.BeaconsArray().length) this.clearBeaconsTimer();
    this.BeaconsArray.set(locations);
    this.#knowsLocations = true;
    this.#adapt();
  }

  /** Listens to the beacons, or keeps everything as it is until the app is in the foreground again. */
  beaconsControl(enterinbgmodus: boolean): void {
    if (enterinbgmodus) return this.#rest();
    if (!this.BeaconsArray().length) return;
    this.#count();
    if (this.#timer) return;
    this.#timer = setInterval(() => this.#check(), CHECK);
    this.#checked = Date.now();
    this.#listening = this.#listen(this.#timer);
  }

  /** Forgets the locations and all that is near. */
  clearBeaconsTimer(): void {
    this.#knowsLocations = false;
    this.#rest();
    this.#leave([...this.#inRange.keys()]);
    this.#activities.clear();
    this.BeaconsArray.set([]);
    this.#notice.show(0);
  }

  /** For work that may replace the locations. The beacons start again however it ended. */
  async restWhile<T>(work: () => Promise<T>): Promise<T> {
    this.clearBeaconsTimer();
    try {
      return await work();
    } finally {
      await this.startBeacons();
    }
  }

  /** Finds anew what is in range, and what there is to do. */
  async refreshListen(): Promise<void> {
    this.#leave([...this.#inRange.keys()]);
    this.#count();
    await this.#activities.checkLokal();
  }

  /**
   * After an upload of these activities: what was done is nothing that the server has to do any more, also
   * where it doesn't answer for long.
   */
  async askAgain(akts: readonly number[]): Promise<void> {
    await this.#activities.sent(akts).catch((error) => log('askAgain', error));
    this.#count();
    for (const [location, sighting] of this.#inRange) void this.#ask(location, sighting);
  }

  #due() {
    return due({
      locations: this.BeaconsArray().length > 0,
      hidden: this.#background.hidden,
      inBackground: this.#background.getStatus(),
      monitoring: this.#monitoring,
    });
  }

  /** Listens or rests, as the app is seen or hidden and the user wants it. */
  #adapt(): void {
    if (!this.#knowsLocations) return;
    this.beaconsControl(!this.#due().listen);
    void this.#stayAwake();
  }

  /** The device must listen first: it asks the user for what both need. */
  async #stayAwake(): Promise<void> {
    const listens = await this.#listening;
    const { awake } = this.#due();
    if (this.#knowsLocations && awake !== undefined) await this.#notice.stand(awake && listens);
  }

  #rest(): void {
    if (!this.#timer) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
    this.#listening = Promise.resolve(false);
    this.#beacons.stop().catch((error) => log('stopRanging', error));
  }

  /** The device may ask the user for permission, once for each thing. */
  async #listen(timer: unknown): Promise<boolean> {
    try {
      await this.#notice.allow();
      if (timer !== this.#timer) return false;
      await this.#beacons.start(uuidsOf(this.BeaconsArray()));
      return true;
    } catch (error) {
      log('startRanging', error);
      return false;
    }
  }

  #range(seen: readonly Beacon[]): void {
    if (!this.#timer) return;
    for (const beacon of seen) {
      const location = locationOf(this.BeaconsArray(), beacon)?.sort_id;
      if (location === undefined) continue;
      const known = this.#inRange.get(location);
      if (known) known.time = Date.now();
      else void this.#arrive(location);
    }
  }

  async #arrive(location: number): Promise<void> {
    const sighting: Sighting = { time: Date.now(), left: new AbortController() };
    this.#inRange.set(location, sighting);
    this.ActiveSortIds.set([...this.#inRange.keys()]);
    await this.#activities.checkLokal().catch((error) => log('checkLokal Fehler', error));
    await this.#ask(location, sighting, this.#activities.MeldungListeLokal().length > 0);
  }

  /** A sound tells of something new, or else of what is `known`. */
  async #ask(location: number, sighting: Sighting, known = false): Promise<void> {
    const { signal } = sighting.left;
    let found = false;
    try {
      found = await this.#activities.ask(location, signal);
      sighting.again = undefined;
    } catch (error) {
      log('addbeacon', error);
      sighting.again = Date.now() + PATIENCE;
    }
    if (signal.aborted) return;
    this.#noteUnanswered();
    if ((found || known) && this.useTon())
      this.#sounds.play('ton2').catch((error) => log('Sound', error));
    this.#count();
  }

  #check(): void {
    const now = Date.now();
    const gone = silent(this.#inRange, now, this.#checked);
    this.#checked = now;
    if (gone.length) this.#leave(gone);
    for (const [location, sighting] of this.#inRange) {
      if (!sighting.again || sighting.again > now) continue;
      sighting.again = Infinity;
      void this.#ask(location, sighting);
    }
    this.#count();
  }

  #noteUnanswered(): void {
    this.unanswered.set([...this.#inRange.values()].some(({ again }) => again));
  }

  #leave(locations: readonly number[]): void {
    for (const location of locations) {
      this.#inRange.get(location)?.left.abort();
      this.#inRange.delete(location);
    }
    this.ActiveSortIds.set([...this.#inRange.keys()]);
    this.#noteUnanswered();
    this.#activities.leave(locations);
  }

  #count(): void {
    this.#notice.show(this.totalakts());
  }
}
