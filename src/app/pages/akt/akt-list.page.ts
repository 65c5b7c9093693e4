import { Component, DestroyRef, inject, signal, type WritableSignal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline, cloudUploadOutline, notificationsOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { UploadSignature } from '../../components/unterschrift/upload-signature.service';
import { Store } from '../../platform/store';
import { BeaconsService } from '../../services/beacons/beacons.service';
import { NearbyActivities } from '../../services/beacons/nearby-activities.service';
import { DbService } from '../../services/db/db.service';
import { getlocalDate } from '../../services/formats/dates';
import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { onViewEntered } from '../../services/screen/view-entered';
import { isDemo } from '../../services/server/demo-user';
import { ParametersService } from '../../services/state/parameters.service';
import { DownloadSearch } from '../../services/transfer/download/download-search';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { PictureBadgeComponent } from '../list/picture-badge.component';
import { DownloadCardComponent } from '../list/search/download-card.component';
import { AktInfo } from './akt-info.service';
import { type Activities, type AktItem, loadActivities, type Tour } from './akt-items';
import { AktOpening } from './akt-opening.service';
import { AktRowComponent } from './akt-row.component';
import { AktTourComponent } from './akt-tour.component';
import { isDue } from './due';
import { lacksReason, storeNotes, type TourNotes } from './tours';
import { aktDownload } from './transfer/akt-download';
import { signedFor } from './transfer/akt-load';
import { AktUpload } from './transfer/akt-upload.service';
import { uploadQuestion } from './upload-question';

addIcons({ cloudDownloadOutline, cloudUploadOutline, notificationsOutline });

const CLOCK = 15_000;

/** What is to be done on this device, once or again and again. */
@Component({
  selector: 'app-akt-liste',
  imports: [
    AktRowComponent,
    AktTourComponent,
    BarButtonComponent,
    DownloadCardComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    ListFrameComponent,
    PictureBadgeComponent,
    TranslatePipe,
  ],
  templateUrl: './akt-list.page.html',
  styles: `
    h2 {
      margin: 0;
      padding: 16px 16px 8px;
      font-size: 1.0625rem;
      font-weight: 600;
    }
    h2::first-letter {
      text-transform: uppercase;
    }
    .empty {
      min-height: 30%;
    }
    ion-toolbar p {
      margin: 0;
      text-align: center;
    }
  `,
})
export class AktListePage {
  protected readonly beacons = inject(BeaconsService);
  protected readonly info = inject(AktInfo);
  private readonly db = inject(DbService);
  private readonly navParams = inject(ParametersService);
  private readonly nearby = inject(NearbyActivities);
  private readonly opening = inject(AktOpening);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly router = inject(Router);
  private readonly signature = inject(UploadSignature);
  private readonly translate = inject(TranslateService);
  private readonly upload = inject(AktUpload);

  protected readonly aktivitaeten = signal<Activities | undefined>(undefined);
  /** Ids of activities and of tours. A service check is ticked with all its parts. */
  protected readonly ticked = signal<ReadonlySet<number>>(new Set());
  protected readonly tickedTours = signal<ReadonlySet<number>>(new Set());
  protected readonly search = new DownloadSearch(aktDownload());
  protected readonly selectable = !isDemo(inject(Store));
  private readonly now = signal(getlocalDate());
  /** What the user had in hand on the page before, until an activity is opened. */
  private element = this.navParams.getParam('element');
  private loading = Promise.resolve();

  constructor() {
    const clock = setInterval(() => this.now.set(getlocalDate()), CLOCK);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
    onViewEntered(() => this.loadElemente());
    void this.start();
  }

  /** Opens the activity at once that another page has named. */
  private async start(): Promise<void> {
    const akt_id = Number(this.navParams.getParam('akt_id')) || 0;
    const scanned = Number(this.navParams.getParam('fromscanner')) === 1;
    const single = this.navParams.getParam('typ') === 'akt';
    if (akt_id || this.element) void this.navParams.ParamsReset();
    await this.loadElemente();
    const { AKTs = [], RM = [] } = this.aktivitaeten() ?? {};
    const members = RM.flatMap((tour) => tour.members);
    const item = [...AKTs, ...members].find(({ id }) => id === akt_id);
    if (item) await this.toEdit(item, single && scanned);
  }

  private toEdit(item: AktItem, scanned = false): Promise<void> {
    const { element } = this;
    this.element = undefined;
    return this.opening.toEdit(item, scanned, element);
  }

  /** One after the other: the last one that was asked for counts. */
  protected loadElemente(): Promise<void> {
    return (this.loading = this.loading.then(() => this.load()));
  }

  private async load(): Promise<void> {
    try {
      await this.nearby.checkLokal();
      const found = await loadActivities(this.db);
      this.aktivitaeten.set(found);
      // what is gone can't go up
      keep(
        this.ticked,
        found.AKTs.map(({ id }) => id),
      );
      keep(
        this.tickedTours,
        found.RM.map(({ id }) => id),
      );
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
    }
  }

  protected active(item: AktItem): boolean {
    return isDue(item, this.now(), this.beacons.ActiveSortIds());
  }

  protected async open(item: AktItem): Promise<void> {
    if (item.df || (this.active(item) && item.opens)) return this.toEdit(item);
    const started = isDue({ ...item, beacon: 0 }, this.now(), []);
    const reason = !started ? 'notyet' : this.active(item) ? 'notitsturn' : 'notinrange';
    await this.overlays.presentAlert(
      this.text(`ACTIVITIES.${reason}`),
      this.text('GENERAL.ALERTS.info'),
    );
  }

  protected tick(ids: WritableSignal<ReadonlySet<number>>, id: number, selected: boolean): void {
    ids.update((all) => new Set(selected ? [...all, id] : [...all].filter((each) => each !== id)));
  }

  protected async changeTour(tour: Tour, notes: TourNotes): Promise<void> {
    const { show = Number(tour.show), ...entered } = notes;
    const changed = { ...tour, ...entered, show: show === 1 } as Tour;
    this.aktivitaeten.update(
      (found) =>
        found && { ...found, RM: found.RM.map((each) => (each.id === tour.id ? changed : each)) },
    );
    await storeNotes(this.db, tour.id, notes).catch((error) =>
      this.overlays.presentAlert(`${this.text('GENERAL.ALERTS.nosave')}: ${escapeText(error)}`),
    );
  }

  protected async hochladen(): Promise<void> {
    if (this.road.busy()) return;
    const { AKTs, RM } = this.aktivitaeten()!;
    const tours = RM.filter(({ id }) => this.tickedTours().has(id));
    if (tours.some(lacksReason))
      return this.overlays.presentAlert(this.text('ACTIVITIES.LIST.message1'));
    const single = AKTs.filter(({ id }) => this.ticked().has(id));
    const items = [...single, ...tours.flatMap(({ members }) => members)];
    const question = await uploadQuestion(this.db, this.translate, items);
    if (!(await this.overlays.confirm(question))) return;
    const signed = signedFor(this.db, { items, tours });
    const signatureImage = items.some(({ typ }) => typ === 'Tk')
      ? await this.signature.ask('unterschrieffverpflichten', signed)
      : await this.signature.given(signed);
    if (signatureImage === undefined) return;
    await this.upload.upload({ items, tours, signatureImage });
    await this.beacons.askAgain(items.map(({ id }) => id));
    await this.loadElemente();
  }

  protected gomeldungen(): Promise<boolean> {
    return this.router.navigateByUrl('notifications');
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

function keep(ids: WritableSignal<ReadonlySet<number>>, there: readonly number[]): void {
  ids.update((all) => new Set(there.filter((id) => all.has(id))));
}
