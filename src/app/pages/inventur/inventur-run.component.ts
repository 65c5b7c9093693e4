import { Component, computed, DestroyRef, inject, input, output, signal } from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  checkmarkCircle,
  closeCircle,
  createOutline,
  playOutline,
  saveOutline,
  stopCircleOutline,
} from 'ionicons/icons';

import { Codes } from '../../components/code/codes.service';
import { ScanButtonComponent } from '../../components/code/scan-button.component';
import { DialogService } from '../../components/dialog/dialog.service';
import { PlacePickerComponent } from '../../components/places/place-picker.component';
import { ReadingDotComponent } from '../../components/reader/reading-dot.component';
import { SoundButtonComponent } from '../../components/reader/sound-button.component';
import { PopoverlistePage } from '../../components/select/popoverliste.page';
import { VirtualForDirective } from '../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/virtual-list/virtual-list.component';
import { Back } from '../../services/back/back.service';
import { roomWithCode } from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import { pathText } from '../../services/elements/path';
import { storedEquipment } from '../../services/equipment/equipment';
import { InventoryCount } from '../../services/inventories/count.service';
import {
  corrected,
  type CountedItem,
  foundTags,
  freeTags,
  marked,
  strayTags,
  takenIn,
} from '../../services/inventories/run';
import { itemsWithTag, placePath } from '../../services/inventories/stored-run';
import type { Place } from '../../services/places/place';
import { OverlaysService } from '../../services/screen/overlays.service';
import { EqEditPage } from '../eq/eq-form.page';
import { ListFrameComponent } from '../list/list-frame.component';
import { EntryRowComponent } from '../list/rows/entry-row.component';
import type { InventoryRow } from './inventur-data';
import { RunCountsComponent } from './run-counts.component';
import { type CountedRow, CountedRows } from './run-rows';

addIcons({
  checkmarkCircle,
  closeCircle,
  createOutline,
  playOutline,
  saveOutline,
  stopCircleOutline,
});

/** The card on which the items of one place are counted: by their tags, or by hand without a reader. */
@Component({
  selector: 'inventur-run',
  imports: [
    EntryRowComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    ListFrameComponent,
    PlacePickerComponent,
    ReadingDotComponent,
    RunCountsComponent,
    ScanButtonComponent,
    SoundButtonComponent,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  templateUrl: './inventur-run.component.html',
  styleUrl: './inventur-run.component.css',
})
export class InventurRunComponent {
  private readonly codes = inject(Codes);
  protected readonly count = inject(InventoryCount);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly overlays = inject(OverlaysService);
  private readonly steps = inject(Back);
  private readonly translate = inject(TranslateService);

  readonly inventory = input.required<InventoryRow>();
  readonly back = output();

  protected readonly run = this.count.run;
  /** Where the items are counted, by names. */
  protected readonly path = signal('');
  protected readonly rows = computed(() => this.rowOf.all(this.run().items));
  private readonly rowOf = new CountedRows(this.count.userfid);
  private readonly tags = computed(() => foundTags(this.run()));

  protected readonly idOf = ({ id }: CountedRow) => id;
  protected readonly unsaved = () => this.run().change;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.count.in_scanning() && this.count.stop());
  }

  protected isRead({ item }: CountedRow): boolean {
    return this.count.userfid && this.tags().has(item.rfid);
  }

  /** Starts or ends the count. */
  protected async getEquiments(): Promise<void> {
    if (this.count.in_scanning()) return this.count.stop();
    const { oname } = this.inventory();
    const all = this.translate.instant('GENERAL.GENERAL.all');
    this.path.set(await placePath(this.db, this.count.place(), oname, all));
    await this.count.startInventur();
  }

  /** What was marked is for the place that was counted, and not for the next one. */
  protected async choose(place: Place): Promise<void> {
    const { unsaved, confirmsave: settle } = this;
    if (await this.steps.mayClose({ unsaved, settle })) this.count.choose(place);
    // the field has taken the choice already
    else this.count.place.update((old) => ({ ...old }));
  }

  protected async scan(): Promise<void> {
    const code = await this.codes.scan();
    if (!code) return;
    const room = await roomWithCode(this.db, code);
    if (!room?.gebaeude) return this.tell('INVENTORY.message2');
    const { id: raum_id, objekt_id, geschoss: etage_id, gebaeude: geb_id } = room;
    // none of what is counted can be there
    if (objekt_id !== this.inventory().objekt_id) return this.tell('INVENTORY.otherobject');
    await this.choose({ objekt_id, geb_id, etage_id, raum_id });
  }

  protected updateinventurstatus({ id }: CountedRow, vorhanden: boolean): void {
    this.count.show(marked(this.run(), id, vorhanden));
  }

  protected async saveinventur(): Promise<void> {
    if (await this.count.saveinventur()) await this.tell('INVENTORY.saveinventory');
  }

  /** Whether the card may close: what was marked is saved, or given up. */
  protected readonly confirmsave = async (): Promise<boolean> => {
    const save = await this.agreed('INVENTORY.message4');
    if (save) return this.count.saveinventur();
    if (save === false) await this.count.giveUp();
    return save === false;
  };

  protected async showfreeRFIDs(): Promise<void> {
    const liste = freeTags(this.run()).map((id) => ({ id, bezeichnung: id, barcode: '' }));
    await this.dialogs.openPopover(PopoverlistePage, {
      liste,
      titel: this.text('EQUIPMENT.availablerfids'),
      farbe: 'bs',
      buttontext: this.text('GENERAL.BUTTONS.close'),
    });
  }

  /** The equipment that should be elsewhere: what is opened can get its place here. */
  protected async showWeitere(): Promise<void> {
    const outliers = await itemsWithTag(this.db, strayTags(this.run()));
    const chosen = await this.dialogs.openPopover(PopoverlistePage, {
      liste: outliers.map(({ id, bezeichnung2, barcode }) => ({
        id,
        bezeichnung: pathText(bezeichnung2),
        barcode: barcode ?? '',
      })),
      titel: this.text('INVENTORY.outlierslist'),
      text: this.text('INVENTORY.selectoutlier'),
      farbe: 'bs',
      buttontext: this.text('GENERAL.BUTTONS.close'),
    });
    const outlier = outliers.find(({ id }) => id === chosen?.selection);
    if (outlier) await this.editEquipment(outlier, true);
  }

  /** What was stored in the form counts, not what was discarded. */
  protected editEquipment(item: CountedItem, is_outlier = false): Promise<void> {
    return this.count.whileOpen(async () => {
      const inputs = { id: item.id, aus_inventur: true, is_outlier };
      await this.dialogs.openDialog(EqEditPage, inputs);
      const stored = await storedEquipment(this.db, 'id', item.id);
      if (!stored) return;
      const run = this.run();
      this.count.show(
        is_outlier ? takenIn(run, item, stored, this.count.place()) : corrected(run, item, stored),
      );
    });
  }

  /** Nothing when the question was left. */
  private async agreed(question: string): Promise<boolean | undefined> {
    const answers = ['GENERAL.BUTTONS.no', 'GENERAL.BUTTONS.yes'].map((key) => this.text(key));
    const header = this.text('GENERAL.ALERTS.confirm');
    const chosen = await this.overlays.choose(this.text(question), header, answers);
    return chosen === undefined ? undefined : chosen === 1;
  }

  private tell(key: string): Promise<void> {
    return this.overlays.presentAlert(this.text(key), this.text('GENERAL.ALERTS.info'));
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
