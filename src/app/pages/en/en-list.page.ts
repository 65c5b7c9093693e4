import { Component, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudOfflineOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { ScanButtonComponent } from '../../components/code/scan-button.component';
import { loadCategories } from '../../components/places/category-tree';
import { Back } from '../../services/back/back.service';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { type Meter, metersWithCode, storedMeter } from '../../services/meters/meters';
import { drawn } from '../../services/screen/drawn';
import { ConfigurationService } from '../../services/state/configuration.service';
import { ToolsService } from '../../services/state/tools.service';
import { DownloadSearch } from '../../services/transfer/download/download-search';
import { listed } from '../../services/transfer/upload/record-names';
import type { LeftForm } from '../../services/unfinished/left-forms';
import { onChosen } from '../../services/unfinished/unfinished.service';
import { ModuleListComponent } from '../list/module-list.component';
import { moduleObjects } from '../list/search/place-fields';
import { StockPage, type WantedRecord } from '../list/stock-page';
import { getAdressen } from '../record/people';
import { type MeterLists, newMeter, type OpenedMeter } from './en-data';
import { meterDownload } from './en-download';
import { METER_STOCK } from './en-stock';
import { MeterFormComponent } from './meter-form.component';
import { MeterReadingComponent } from './meter-reading.component';

addIcons({ cloudOfflineOutline });

/** Energy and media: the meters on the device and on the server, and their readings. */
@Component({
  selector: 'app-en-liste',
  imports: [
    BarButtonComponent,
    MeterFormComponent,
    MeterReadingComponent,
    ModuleListComponent,
    ScanButtonComponent,
    TranslatePipe,
  ],
  templateUrl: './en-list.page.html',
  providers: [LabelPrinter],
})
export class EnListePage extends StockPage<Meter> {
  private readonly back = inject(Back);
  private readonly configuration = inject(ConfigurationService);
  private readonly tools = inject(ToolsService);

  protected readonly kind = METER_STOCK;
  protected readonly deleteQuestion = 'ENERGIE.message10';
  protected readonly search = new DownloadSearch(
    meterDownload({
      info: (row) => this.open(row),
      act: (row) => this.open(row, 'reading'),
    }),
  );
  private readonly withMeters = moduleObjects('energie');
  protected readonly lists = signal<MeterLists | undefined>(undefined);
  /** The meter on the upper card, and which card that is. */
  protected readonly opened = signal<OpenedMeter | undefined>(undefined);
  protected readonly card = signal<'form' | 'reading'>('form');

  private ready = Promise.resolve();

  private readonly form = viewChild(MeterFormComponent);

  constructor() {
    super();
    const { stored } = inject(LabelPrinter);
    stored.pipe(takeUntilDestroyed()).subscribe(() => this.loadElemente());
    onChosen(async (left) => {
      // the form opens with them, and takes what was chosen then
      await this.ready;
      await this.goOn(left);
      await drawn();
    });
  }

  override ngOnInit(): void {
    this.ready = this.loadElemente().then(() => this.loadLists());
  }

  private async loadLists(): Promise<void> {
    const root = Number.parseInt(this.configuration.getConfvalue('techstruktur_energie')) || 0;
    const adressen = await getAdressen(this.db);
    this.lists.set({
      objekte: this.withMeters(),
      kategorien: await loadCategories(this.db, root),
      adressen: adressen.filter(({ besch }) => besch),
    });
  }

  /** What was typed when the app was ended: a meter, or the reading of one, which only the server may have. */
  private async goOn({ part, record_id: id, opened }: LeftForm): Promise<void> {
    const card = part ? 'reading' : 'form';
    if (id) await this.openRow(id, card);
    else if (part) await this.open(opened as WantedRecord, card);
    else this.add();
  }

  protected add(): void {
    if (!this.road.busy())
      this.show({ meter: newMeter(this.codes.newCode(), this.tools.userId()) });
  }

  /** Opens a meter of the list: shared or missing codes don't matter there. */
  protected async openRow(id: number, card: 'form' | 'reading' = 'form'): Promise<void> {
    if (this.road.busy()) return;
    const meter = await storedMeter(this.db, 'id', id);
    if (meter) this.show({ meter }, card);
    else await this.tell('REGISTER.norecord');
  }

  protected async open(wanted: WantedRecord, card: 'form' | 'reading' = 'form'): Promise<void> {
    // whichever opened, a reading could be that of the other one
    const same = wanted.id ? [] : await metersWithCode(this.db, wanted.barcode ?? '');
    if (same.length > 1) {
      const names = listed(same);
      await this.overlays.presentAlert(this.translate.instant('ENERGIE.sharedcode', { names }));
      return;
    }
    const found = await this.find(wanted);
    if (!found) return;
    const { record: meter, ...how } = found;
    this.show({ meter, ...how }, card);
  }

  private show(opened: OpenedMeter, card: 'form' | 'reading' = 'form'): void {
    this.card.set(card);
    this.opened.set(opened);
  }

  /** From the form to the readings, unless something that was entered would be lost. */
  protected async ablesung({ id }: Meter, unsaved: () => boolean): Promise<void> {
    if (!(await this.back.mayClose({ unsaved }))) return;
    if (this.opened()!.sent) this.card.set('reading');
    else await this.openRow(id, 'reading');
  }

  /** From then on it can be changed here. */
  protected async umwandeln(): Promise<void> {
    const { meter, scanned } = this.opened()!;
    const copy = await this.takeOver(meter);
    if (!copy) return;
    this.show({ meter: copy, scanned });
    await drawn();
    this.form()?.message()?.show('ENERGIE.message5');
    await this.loadElemente();
  }

  /** A meter of the server leads back to the search that found it, any other one to the list. */
  protected async backtoListe(): Promise<void> {
    const { sent, scanned } = this.opened()!;
    this.opened.set(undefined);
    if (sent && !scanned) return;
    this.search.close();
    await this.loadElemente();
  }
}
