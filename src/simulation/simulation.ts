import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { md5 } from 'js-md5';

import { AccountDownload } from '../app/pages/home/account/download/account-download.service';
import { Files } from '../app/platform/files';
import { Http } from '../app/platform/http';
import { Store } from '../app/platform/store';
import { DATABASE, DbService } from '../app/services/db/db.service';
import { qb } from '../app/services/db/statements';
import { OverlaysService } from '../app/services/screen/overlays.service';
import { Prompts } from '../app/services/screen/prompts.service';
import { ServerConnection } from '../app/services/server/connection';
import { AppStart } from '../app/services/start/app-start.service';
import { ModuleStart } from '../app/services/start/module-start.service';
import de from '../assets/i18n/de.json';
import { Book, type Caller, textsIn } from './book';
import { agrees, answer, ticks } from './careful-user';
import { Device, DeviceHttp, type DeviceName, DeviceStore, Life } from './device';
import { Draft } from './draft';
import { copies, kindOf } from './kinds';
import { type Line, Network, SERVER } from './network';
import { Random } from './random';
import type { Issue } from './steps/keys';

/** A record as one side has it. */
export interface Copy {
  readonly id: number;
  readonly online_id: number | null;
  readonly name: string;
  readonly texts: string;
}

export const textsOf = (copies: readonly Copy[]): string[] =>
  copies.flatMap(({ texts }) => textsIn(texts));

/** One thing that somebody does, or that happens. */
export type Step = (sim: Simulation) => Promise<unknown>;
/** Each with how often it comes. */
export type Steps = Readonly<Record<string, readonly [weight: number, step: Step]>>;

const MONDAY = Date.parse('2027-03-01T07:00:00Z');
/** So many turns without a step outwards are no work any more. */
const PATIENCE = 1000;

const turn = () => new Promise((resolve) => setTimeout(resolve));

/** A user with the app on one device after the other, others, the server, and the book of all they enter. */
export class Simulation {
  readonly book = new Book();
  readonly log: string[] = [];
  readonly problems: string[] = [];
  readonly net = new Network((line) => this.note(`    ${line}`));
  /** All that have the app. */
  readonly devices: Device[];
  /** The one that he works on. */
  device: Device;
  random = new Random(0);
  /** After so many steps outwards the app is killed. */
  killedAfter = Infinity;
  /** At the end the user settles what he has put off. */
  settling = false;
  readonly issues: Issue[] = [];
  others!: Readonly<Record<Caller, Line>>;

  #life = new Life();
  #store = new DeviceStore(new Map());
  #now = MONDAY;

  private constructor(device: Device) {
    this.devices = [device];
    this.device = device;
  }

  /** `prepare` is what the server has before the account comes to the device. */
  static async begin(prepare: (sim: Simulation) => void): Promise<Simulation> {
    vi.setSystemTime(MONDAY);
    const sim = new Simulation(await Device.make('phone'));
    prepare(sim);
    sim.others = {
      tablet: await sim.net.signIn('krause', md5('werkstatt')),
      colleague: await sim.net.signIn('demo', md5('demodemo')),
    };
    await sim.#signIn();
    return sim;
  }

  note(line: string): void {
    this.log.push(line);
  }

  wait(minutes: number): void {
    this.#now += minutes * 60_000;
    vi.setSystemTime(this.#now);
  }

  async #signIn(): Promise<void> {
    this.#provide();
    const [username, password] = this.device.login;
    const connection = TestBed.inject(ServerConnection);
    const { token, id } = await connection.signIn(SERVER, username, md5(password));
    const entries = { serverurl: SERVER, token, usr: username, userid: `${id}` };
    for (const [key, value] of Object.entries(entries)) await this.#store.set(key, value);
    const db = TestBed.inject(DbService);
    await db.createMissing();
    const user = { username, password: 'stored', url: SERVER };
    await db.query(qb.insertInto('lokal_users').values(user));
    await this.#open();
    await this.survives(() => TestBed.inject(AccountDownload).run());
  }

  async #open(): Promise<void> {
    await TestBed.inject(AppStart).start();
    await TestBed.inject(ModuleStart).start();
    await this.#quiet();
    this.device.entries = this.#store.written();
  }

  #provide(): void {
    TestBed.resetTestingModule();
    const life = (this.#life = new Life());
    this.#store = new DeviceStore(this.device.entries);
    const { files, database } = this.device;
    const open = async () => ({ connection: life.reach(database), lasting: true });
    TestBed.configureTestingModule({
      providers: [
        provideIonicAngular(),
        provideTranslateService({ lang: 'de' }),
        { provide: DATABASE, useValue: open },
        { provide: Files, useValue: life.reach(files) },
        { provide: Http, useValue: new DeviceHttp(life, this.net) },
        { provide: Store, useValue: this.#store },
      ],
    });
    TestBed.inject(TranslateService).setTranslation('de', de);
    Object.assign(TestBed.inject(OverlaysService), {
      confirm: async (text: string) => agrees(text),
      choose: (text: string, _header: string, answers: string[]) => this.#answer(text, answers),
      presentAlert: async (text: string) => this.note(`  told: ${text}`),
      presentDone: async (text: string) => this.note(`  done: ${text}`),
    } satisfies Partial<OverlaysService>);
    Object.assign(TestBed.inject(Prompts), {
      tick: async (_, text, labels) => {
        const chosen = await ticks(this, labels);
        this.note(`  asked: ${text} ${labels} -> ${chosen}`);
        return chosen;
      },
    } satisfies Partial<Prompts>);
  }

  async #answer(text: string, answers: readonly string[]): Promise<number | undefined> {
    const given = await answer(this, text, answers);
    this.note(`  asked: ${text} -> ${given}`);
    return given === undefined ? undefined : answers.indexOf(given);
  }

  /** Until nothing goes on in the background. */
  async #quiet(): Promise<void> {
    for (let steps = -1; steps !== this.#life.steps;) {
      steps = this.#life.steps;
      await turn();
      await turn();
    }
  }

  /** Lets the app do something, in which it can be killed: then it has started again afterwards. */
  async survives(work: () => Promise<unknown>): Promise<void> {
    const life = this.#life;
    life.left = this.killedAfter;
    let ended = false;
    let failure: unknown;
    void work()
      .catch((error: unknown) => (failure = error))
      .then(() => (ended = true));
    for (let idle = 0, steps = 0; !ended && !life.ended; steps = life.steps) {
      await turn();
      idle = steps === life.steps ? idle + 1 : 0;
      if (idle > PATIENCE) throw new Error('The app hangs');
    }
    if (!life.ended && failure) throw failure;
    if (!life.ended) await this.#quiet();
    if (life.ended) {
      this.note('  KILLED');
      this.killedAfter = Infinity;
      return this.restart();
    }
    life.left = Infinity;
    this.device.entries = this.#store.written();
  }

  /** The app is killed, and starts on what it has left, or what another device has. */
  async restart(device = this.device): Promise<void> {
    await this.#stop();
    this.device = device;
    this.#provide();
    await this.#open();
  }

  /** The user goes on with another device, which holds what it had when he left it. */
  async take(name: DeviceName): Promise<void> {
    this.note(`  takes the ${name}`);
    const known = this.devices.find((each) => each.name === name);
    if (known) return this.restart(known);
    await this.#stop();
    this.devices.push((this.device = await Device.make(name)));
    // his steps go on when it has the account
    this.killedAfter = Infinity;
    await this.net.calmly(() => this.#signIn());
  }

  async #stop(): Promise<void> {
    this.#life.ended = true;
    this.net.meanwhile = undefined;
    // the server ends what it has begun
    await turn();
    await turn();
    await this.device.recover();
    const queued = await this.device.rows<{ fname: string }>('SELECT fname FROM bilder_protokoll');
    for (const { fname } of queued) this.net.unclearPhotos.add(fname);
  }

  /**
   * The user enters something: `work` completes with whether the app has called it stored. That has to be
   * there then; what the app had no time to say counts when it is.
   */
  async enters(work: (draft: Draft) => Promise<unknown>): Promise<void> {
    const draft = new Draft(this);
    await this.survives(() => draft.store(work));
    await draft.settle();
  }

  async end(): Promise<void> {
    await this.#quiet();
    this.#life.ended = true;
    this.net.store.close();
    for (const device of this.devices) device.release();
  }

  // what both sides have

  here(kind: string, where?: string, device = this.device): Promise<Copy[]> {
    return device.rows<Copy>(copies(kind, where));
  }

  there(kind: string, where?: string): Copy[] {
    return this.net.rows<Copy>(copies(kind, where));
  }

  async both(
    nr: number,
    device?: Device,
  ): Promise<{ here: readonly Copy[]; there: readonly Copy[] }> {
    const { kind } = this.book.records.get(nr)!;
    const where = `T.${kindOf(kind).name} GLOB '*r${nr}x*'`;
    return { here: await this.here(kind, where, device), there: this.there(kind, where) };
  }

  async textsOf(nrs: readonly number[], device?: Device) {
    const all = await Promise.all(nrs.map((nr) => this.both(nr, device)));
    const texts = (side: 'here' | 'there') => all.flatMap((each) => textsOf(each[side]));
    return { here: texts('here'), there: texts('there') };
  }

  /** The user agrees that what only this device has of these records is gone. */
  async givesUp(nrs: readonly number[], why: string, photos = true): Promise<void> {
    const { name } = this.device;
    const { there } = await this.textsOf(nrs);
    const others = this.devices.filter((each) => each !== this.device);
    const kept = await Promise.all(others.map((each) => this.textsOf(nrs, each)));
    this.book.giveUp(nrs, [...there, ...kept.flatMap(({ here }) => here)], why, name);
    if (photos) this.book.giveUpPhotos(nrs, why, name);
  }
}
