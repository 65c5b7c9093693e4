import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import {
  IonBadge,
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
  type ViewWillEnter,
} from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  chevronDown,
  chevronUp,
  cloudDownloadOutline,
  cloudOfflineOutline,
  notificationsOutline,
  pencil,
  refresh,
  volumeHigh,
  volumeMute,
} from 'ionicons/icons';

import { ActivityRowComponent } from '../../../components/activity/activity-row.component';
import { Store } from '../../../platform/store';
import { BeaconsService } from '../../../services/beacons/beacons.service';
import { NearbyActivities } from '../../../services/beacons/nearby-activities.service';
import type { NearbyActivity } from '../../../services/beacons/offers';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { Server } from '../../../services/server/call';
import { ParametersService } from '../../../services/state/parameters.service';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';
import type { Wanted } from '../../../services/transfer/download/taking';
import { aktTyp } from '../../akt/akt-items';
import { fetchActivities } from '../../akt/transfer/akt-delivery';

addIcons({
  chevronDown,
  chevronUp,
  cloudDownloadOutline,
  cloudOfflineOutline,
  notificationsOutline,
  pencil,
  refresh,
  volumeHigh,
  volumeMute,
});

/** What there is to do where the user is: on the device already, or to be taken over from the server. */
@Component({
  selector: 'app-notifications',
  imports: [
    ActivityRowComponent,
    IonBadge,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './notifications.page.html',
  styleUrl: './notifications.page.css',
})
export class NotificationsPage implements ViewWillEnter {
  protected readonly activities = inject(NearbyActivities);
  private readonly navParams = inject(ParametersService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(DownloadRoad);
  private readonly router = inject(Router);
  private readonly server = inject(Server);
  private readonly store = inject(Store);
  private readonly translate = inject(TranslateService);
  protected readonly beacons = inject(BeaconsService);

  protected readonly aktTyp = aktTyp;

  /** The locations where the server has something to do. */
  protected readonly groups = computed(() =>
    this.beacons
      .BeaconsArray()
      .map(({ sort_id, sort_name, sort_standort }) => ({
        sort_id,
        name: placeName(sort_name ?? '', sort_standort ?? ''),
        lists: [
          { titel: 'one-time', rows: at(sort_id, this.activities.MeldungListe()) },
          { titel: 'periodical', rows: at(sort_id, this.activities.MeldungListeRMA()) },
        ].filter(({ rows }) => rows.length),
      }))
      .map((group) => ({ ...group, count: group.lists.flatMap(({ rows }) => rows).length }))
      .filter(({ count }) => count),
  );
  /** Ticks end with their row: one that comes back is another one. */
  private readonly ticked = signal<ReadonlySet<NearbyActivity>>(new Set());
  private readonly selectedAkt = computed(() =>
    this.activities.MeldungListe().filter((each) => this.ticked().has(each)),
  );
  private readonly selectedRma = computed(() =>
    this.activities.MeldungListeRMA().filter((each) => this.ticked().has(each)),
  );
  protected readonly selected = computed(
    () => this.selectedAkt().length + this.selectedRma().length,
  );

  async ionViewWillEnter(): Promise<void> {
    await this.activities.checkLokal();
  }

  protected changeTon(): void {
    this.beacons.useTon.update((on) => !on);
    void this.store.set('useTon', this.beacons.useTon() ? '1' : '0');
  }

  protected async loadpage(): Promise<void> {
    await this.navParams.ParamsReset();
    await this.router.navigateByUrl('AktListePage', { replaceUrl: true });
  }

  protected async direktrefreshListen(): Promise<void> {
    this.overlays.dowait();
    try {
      await this.beacons.refreshListen();
    } finally {
      this.overlays.stopwait();
    }
  }

  protected isGroupShownr(location: number): boolean {
    return this.activities.opened().has(location);
  }

  protected toggleGroupr(location: number): void {
    this.activities.opened.update((opened) => toggled(opened, location));
  }

  protected isTicked(activity: NearbyActivity): boolean {
    return this.ticked().has(activity);
  }

  protected tick(activity: NearbyActivity): void {
    this.ticked.update((ticked) => toggled(ticked, activity));
  }

  protected async startherunterladen(): Promise<void> {
    const wanted = [
      ...this.selectedAkt().map(({ id, name }) => ({ id, title: name })),
      ...this.selectedRma().map(({ id, name, detail }) => ({ id, title: name, parts: detail })),
    ];
    const fetch = (free: readonly Wanted[]) => fetchActivities(this.server, free);
    if (!(await this.road.take('akt', wanted, fetch))) return;
    await this.beacons.refreshListen();
    if (await this.confirmopenAktListe()) await this.loadpage();
  }

  private async confirmopenAktListe(): Promise<boolean> {
    const text = (key: string): string => this.translate.instant(key);
    const answers = [text('GENERAL.BUTTONS.no'), text('GENERAL.BUTTONS.yes')];
    const info = text('GENERAL.ALERTS.info');
    return (await this.overlays.choose(text('HOME.NOTIFICATIONS.message1'), info, answers)) === 1;
  }
}

/** Many names say already where the location is. */
const placeName = (name: string, where: string) =>
  name.includes(where) ? name : `${name} in ${where}`;

const at = (location: number, activities: readonly NearbyActivity[]) =>
  activities.filter(({ ref }) => ref === location);

function toggled<T>(all: ReadonlySet<T>, one: T): Set<T> {
  return new Set(all.has(one) ? [...all].filter((each) => each !== one) : [...all, one]);
}
