import { Component, computed, DestroyRef, inject, input, type OnInit, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark, downloadOutline } from 'ionicons/icons';

import { ActivityRowComponent } from '../../../components/helpers/activity/activity-row.component';
import { BeaconsService } from '../../../services/beacons/beacons.service';
import { DbService } from '../../../services/db/db.service';
import { ModuleService } from '../../../services/modules/module.service';
import { ParametersService } from '../../../services/parameters/parameters.service';
import { Server } from '../../../services/server/call';
import { getlocalDate } from '../../../services/tools/dates';
import { log } from '../../../services/tools/log';
import { DownloadRoad } from '../../../services/transfer/download-road.service';
import { fetchActivities } from '../../akt/akt-delivery';
import { isDue } from '../../akt/due';
import type { RecordKind } from '../record-kind';
import {
  type Activity,
  type ActivityAtRecord,
  localActivities,
  remoteActivity,
} from './activities';

addIcons({ checkmark, downloadOutline });

const CLOCK = 15_000;

/** What there is to do at a record: the activities on the device, and those that the server has. */
@Component({
  selector: 'record-activities',
  imports: [ActivityRowComponent, IonButton, IonIcon, TranslatePipe],
  templateUrl: './record-activities.component.html',
  styleUrl: './record-activities.component.css',
})
export class RecordActivitiesComponent implements OnInit {
  private readonly beacons = inject(BeaconsService);
  private readonly db = inject(DbService);
  private readonly modules = inject(ModuleService);
  private readonly navParams = inject(ParametersService);
  private readonly road = inject(DownloadRoad);
  private readonly router = inject(Router);
  private readonly server = inject(Server);

  /** The server's call for them. */
  readonly call = input.required<NonNullable<RecordKind['activities']>>();
  /** The record's code when its form was opened. */
  readonly code = input.required<string>();
  /** It was found by this code, so the activity needs no further scan. */
  readonly scanned = input(false);

  protected readonly local = signal<readonly Activity[]>([]);
  protected readonly remote = signal<readonly Activity[]>([]);
  private readonly ticked = signal<ReadonlySet<number>>(new Set());
  private readonly now = signal(getlocalDate());

  protected readonly chosen = computed(() =>
    this.remote().filter((activity) => this.ticked().has(activity.id) && this.due(activity)),
  );

  constructor() {
    const clock = setInterval(() => this.now.set(getlocalDate()), CLOCK);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  ngOnInit(): void {
    if (!this.modules.module().includes('aktivitaeten')) return;
    void this.loadLocal();
    void this.loadRemote();
  }

  protected due(activity: Activity): boolean {
    return isDue(activity, this.now(), this.beacons.ActiveSortIds());
  }

  protected isTicked({ id }: Activity): boolean {
    return this.ticked().has(id);
  }

  protected tick({ id }: Activity, ticked: boolean): void {
    this.ticked.update((ids) => new Set(ticked ? [...ids, id] : [...ids].filter((i) => i !== id)));
  }

  /** One activity opens, several are offered in their list. */
  protected async startherunterladen(): Promise<void> {
    const chosen = this.chosen();
    const akt = chosen.map(({ id }) => id);
    const fetch = () => fetchActivities(this.server, { akt, rma: [], members: [] });
    if (!(await this.road.go(fetch, akt.length))) return;
    await this.todo(chosen.length === 1 ? chosen[0] : undefined);
  }

  protected todo(activity?: Activity): Promise<boolean> {
    const scanned = { fromscanner: this.scanned() ? 1 : 0 };
    this.navParams.setParams(
      activity ? { typ: activity.akttyp, akt_id: activity.id, ...scanned } : {},
    );
    return this.router.navigateByUrl('AktListePage', { replaceUrl: true });
  }

  private async loadLocal(): Promise<void> {
    try {
      this.local.set(await localActivities(this.db, this.code()));
    } catch (error) {
      log('checkforAkts', error);
    }
  }

  /** Without a connection there are none. */
  private async loadRemote(): Promise<void> {
    try {
      const { akt } = await this.server.call<{ akt?: ActivityAtRecord[] }>(this.call(), {
        bc: this.code(),
      });
      const found = (akt ?? []).map(remoteActivity);
      this.remote.set(found);
      this.ticked.set(new Set(found.filter((each) => this.due(each)).map(({ id }) => id)));
    } catch (error) {
      log('checkforAkts', error);
    }
  }
}
