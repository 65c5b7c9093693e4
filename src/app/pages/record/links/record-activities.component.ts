import { Component, computed, DestroyRef, inject, input, type OnInit, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark, downloadOutline } from 'ionicons/icons';

import { ActivityRowComponent } from '../../../components/activity/activity-row.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Back } from '../../../services/back/back.service';
import { BeaconsService } from '../../../services/beacons/beacons.service';
import type { OffersReply } from '../../../services/beacons/offers';
import { DbService } from '../../../services/db/db.service';
import { getlocalDate } from '../../../services/formats/dates';
import { log } from '../../../services/log';
import { ModuleService } from '../../../services/modules/module.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { isRefused, Server } from '../../../services/server/call';
import { type PageParameters, ParametersService } from '../../../services/state/parameters.service';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';
import type { Wanted } from '../../../services/transfer/download/taking';
import { isDue } from '../../akt/due';
import { fetchActivities } from '../../akt/transfer/akt-delivery';
import type { RecordKind } from '../record-kind';
import {
  activitiesWithCode,
  type Activity,
  type ActivityAtRecord,
  equipmentActivities,
  remoteActivity,
} from './activities';

addIcons({ checkmark, downloadOutline });

const CLOCK = 15_000;

type Reply = OffersReply & { readonly akt?: readonly ActivityAtRecord[] | null };

/**
 * What there is to do at a record: the activities on the device, and those that the server has. At a
 * place they are taken over when they are due; those with equipment whenever the user wants.
 */
@Component({
  selector: 'record-activities',
  imports: [ActivityRowComponent, IonButton, IonIcon, TranslatePipe],
  templateUrl: './record-activities.component.html',
  styleUrl: './record-activities.component.css',
})
export class RecordActivitiesComponent implements OnInit {
  private readonly back = inject(Back);
  private readonly beacons = inject(BeaconsService);
  private readonly db = inject(DbService);
  private readonly dialog = inject(DialogRef, { optional: true });
  private readonly modules = inject(ModuleService);
  private readonly navParams = inject(ParametersService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(DownloadRoad);
  private readonly router = inject(Router);
  private readonly server = inject(Server);
  private readonly translate = inject(TranslateService);

  /** The server's call for them. */
  readonly call = input.required<NonNullable<RecordKind['activities']> | 'checkEqAkt'>();
  /** The record itself: what is opened here begins there. */
  readonly element = input.required<PageParameters['element']>();
  /** The record's code when its form was opened. */
  readonly code = input.required<string>();
  /** It was found by this code, so the activity needs no further scan. */
  readonly scanned = input(false);

  protected readonly local = signal<readonly Activity[]>([]);
  protected readonly remote = signal<readonly Activity[]>([]);
  /** Nobody knows what the server has; its reason, if there is more to it than no connection. */
  protected readonly unknown = signal<string | undefined>(undefined);
  private readonly ticked = signal<ReadonlySet<Activity>>(new Set());
  private readonly now = signal(getlocalDate());

  protected readonly ofEquipment = computed(() => this.call() === 'checkEqAkt');
  protected readonly typ = computed(() => (this.ofEquipment() ? 'Eq' : 'Tk'));
  protected readonly lists = computed(() =>
    [
      { titel: 'ACTIVITIES.one-time', typ: this.typ(), akttyp: 'akt' },
      { titel: 'ACTIVITIES.periodical', typ: '', akttyp: 'rma' },
    ]
      .map((list) => ({
        ...list,
        rows: this.remote().filter(({ akttyp }) => akttyp === list.akttyp),
      }))
      .filter(({ rows }) => rows.length),
  );
  protected readonly chosen = computed(() =>
    this.remote().filter((activity) => this.ticked().has(activity) && this.due(activity)),
  );

  constructor() {
    const clock = setInterval(() => this.now.set(getlocalDate()), CLOCK);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  ngOnInit(): void {
    if (this.code() && this.modules.module().includes('aktivitaeten')) this.load();
  }

  private load(): void {
    void this.loadLocal();
    void this.loadRemote();
  }

  protected due(activity: Activity): boolean {
    return this.ofEquipment() || isDue(activity, this.now(), this.beacons.ActiveSortIds());
  }

  protected isTicked(activity: Activity): boolean {
    return this.ticked().has(activity);
  }

  protected tick(activity: Activity, ticked: boolean): void {
    const others = [...this.ticked()].filter((each) => each !== activity);
    this.ticked.set(new Set(ticked ? [...others, activity] : others));
  }

  /** One activity opens, several are offered in their list. */
  protected async startherunterladen(): Promise<void> {
    const chosen = this.chosen();
    const wanted = chosen.map(({ id, name, members }) => ({ id, title: name, parts: members }));
    const fetch = (free: readonly Wanted[]) => fetchActivities(this.server, free);
    if (!(await this.road.take('akt', wanted, fetch))) return;
    if (!this.ofEquipment()) return this.todo(chosen.length === 1 ? chosen[0] : undefined);
    this.load();
    if (await this.confirmopenAktListe()) await this.todo();
  }

  private async confirmopenAktListe(): Promise<boolean> {
    const text = (key: string): string => this.translate.instant(key);
    const answers = [text('GENERAL.BUTTONS.no'), text('GENERAL.BUTTONS.yes')];
    const info = text('GENERAL.ALERTS.info');
    return (await this.overlays.choose(text('ACTIVITIES.message1'), info, answers)) === 1;
  }

  /** A form that is a dialog closes before its page does. */
  protected async todo(activity?: Activity): Promise<void> {
    if (this.dialog) {
      if (!(await this.back.mayClose(this.dialog))) return;
      this.dialog.close(this.dialog.result);
    }
    const element = this.element();
    const fromscanner = this.scanned() ? 1 : 0;
    this.navParams.setParams(
      activity ? { typ: activity.akttyp, akt_id: activity.id, fromscanner, element } : { element },
    );
    await this.router.navigateByUrl('AktListePage', { replaceUrl: true });
  }

  private async loadLocal(): Promise<void> {
    try {
      const kinds = this.ofEquipment() ? ['tk', 'eq'] : ['tk'];
      this.local.set(await activitiesWithCode(this.db, this.code(), kinds));
    } catch (error) {
      log('checkforAkts', error);
    }
  }

  /** At a place there are none without a connection. */
  private async loadRemote(): Promise<void> {
    try {
      const reply = await this.server.call<Reply>(this.call(), { bc: this.code() });
      this.unknown.set(undefined);
      if (this.ofEquipment()) return this.remote.set(await equipmentActivities(this.db, reply));
      const found = (reply.akt ?? []).map(remoteActivity);
      this.remote.set(found);
      this.ticked.set(new Set(found.filter((each) => this.due(each))));
    } catch (error) {
      log('checkforAkts', error);
      if (this.ofEquipment()) this.unknown.set(isRefused(error) ? (error as Error).message : '');
    }
  }
}
