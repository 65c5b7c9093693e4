import { Component, computed, effect, inject, input, linkedSignal } from '@angular/core';
import { IonButton, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline } from 'ionicons/icons';

import { CodeRowComponent } from '../../components/code/code-row.component';
import { Codes } from '../../components/code/codes.service';
import { DialogFrameComponent } from '../../components/dialog/dialog-frame.component';
import type { DialogRef } from '../../components/dialog/dialog-ref';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { PlacePickerComponent } from '../../components/places/place-picker.component';
import { SpezifikationenComponent } from '../../components/spezifikationen/spezifikationen.component';
import { Store } from '../../platform/store';
import type { Db } from '../../services/db/db.service';
import {
  type Equipment,
  newEquipment,
  rowOf,
  setBezeichnung,
  storedEquipment,
} from '../../services/equipment/equipment';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { recordLabel } from '../../services/labels/record-label';
import { movedTo, placeOf } from '../../services/places/place';
import { ChangeMarks } from '../../services/places/register/change-marks.service';
import { moduleObjects } from '../list/search/place-fields';
import { RecordActivitiesComponent } from '../record/links/record-activities.component';
import { ModuleForm } from '../record/module-form';
import { ModuleFormBarComponent } from '../record/module-form-bar.component';
import { RecordFieldComponent } from '../record/record-field.component';
import { FIELDS, type ShownEquipment, shownOf } from './eq-data';
import { EqTagComponent } from './eq-tag.component';

addIcons({ cloudDownloadOutline });

/**
 * The form of one piece of equipment. One that only the server has is shown, and can be taken over.
 * However the form is left, it hands back the item as it was shown, saved or not; nothing when there was
 * none to show.
 */
@Component({
  selector: 'app-eq-edit',
  imports: [
    ChoiceFieldComponent,
    CodeRowComponent,
    DialogFrameComponent,
    EqTagComponent,
    IonButton,
    IonIcon,
    IonToolbar,
    ModuleFormBarComponent,
    PlacePickerComponent,
    RecordActivitiesComponent,
    RecordFieldComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './eq-form.page.html',
  styles: 'code-row { margin-top: 16px }',
  providers: [LabelPrinter],
})
export class EqEditPage extends ModuleForm<'equipment', Equipment> {
  declare readonly dialog: DialogRef<ShownEquipment>;
  private readonly changes = inject(ChangeMarks);
  protected readonly codes = inject(Codes);
  private readonly printer = inject(LabelPrinter);
  protected readonly printing = !!inject(Store).get('printername');

  /** The item on this device, 0 for a new one. */
  readonly id = input(0);
  /** The tag of a new one. */
  readonly rfid = input('');
  /** One that only the server has, and the way to take it over, which yields the copy. */
  readonly sent = input<{
    readonly eq: Equipment;
    takeOver(): Promise<Equipment | undefined>;
  }>();
  /** It was found by its code. */
  readonly scanned = input(false);
  /** Opened from an inventory: the item keeps its tag and, unless it strayed, its place. */
  readonly aus_inventur = input(false);
  readonly is_outlier = input(false);

  protected readonly element = 'equipment';
  protected readonly added = 'EQUIPMENT.message7';
  protected readonly updated = 'EQUIPMENT.message8';
  protected override readonly numberFields = { anzahl: FIELDS.count.label };
  protected readonly missingIn = () => [];
  protected override readonly completed = ({ anzahl }: Equipment) =>
    Number(anzahl) < 0 ? { anzahl: 0 } : {};
  protected readonly rowOf = (eq: Equipment) => rowOf(eq, this.tools.userId());

  protected override readonly given = [];

  protected readonly FIELDS = FIELDS;
  protected readonly placeOf = placeOf;
  protected readonly movedTo = movedTo;
  protected readonly users = this.tools.users;
  protected readonly objekte = moduleObjects('lagerverwaltung');
  /** It is only shown. */
  protected readonly preview = linkedSignal(() => !!this.sent());
  protected readonly mayTakeOver =
    Number.parseInt(this.configuration.getConfvalue('lager_edit')) === 1;
  protected readonly staysInPlace = computed(
    () => this.preview() || (this.aus_inventur() && !this.is_outlier()),
  );
  protected readonly titel = computed(() => {
    if (this.preview()) return 'EQUIPMENT.preview';
    return this.id() || this.record()?.id ? 'EQUIPMENT.edit' : 'EQUIPMENT.add';
  });

  constructor() {
    super();
    effect(() => {
      const eq = this.record();
      this.dialog.result = eq && shownOf(eq);
    });
    const { unsaved } = this.dialog;
    this.dialog.unsaved = () => !this.preview() && unsaved();
  }

  protected async getRecord(): Promise<Equipment | undefined> {
    if (this.id()) return storedEquipment(this.db, 'id', this.id());
    const eq = this.sent()?.eq;
    return eq ?? newEquipment(this.codes.newCode(), this.rfid(), this.tools.userId());
  }

  protected override async storeFields(id: number, tx: Db): Promise<void> {
    await tx.query(setBezeichnung('id', id));
    await super.storeFields(id, tx);
  }

  /** What is only shown has the server's id, which another item may have here. */
  protected override async resume(): Promise<void> {
    if (!this.preview()) await super.resume();
  }

  protected photosOf({ id, objekt_id }: Equipment) {
    return {
      pfad: 'eqbilder',
      objekt_id,
      itemid: 0,
      changed: () => this.changes.mark('equipment', id),
    } as const;
  }

  protected override async save(): Promise<boolean> {
    if (!(await super.save())) return false;
    const stored = await storedEquipment(this.db, 'id', this.record()!.id);
    if (stored) this.patch({ bezeichnung2: stored.bezeichnung2 });
    return true;
  }

  /** A stored item has its new code at once, whatever else was entered. */
  protected async scan2(): Promise<void> {
    if (this.road.busy()) return;
    const barcode = await this.codes.replace('equipment', this.record()!);
    if (barcode) this.take({ barcode }, this.record()!.id > 0);
  }

  protected async printButton(): Promise<void> {
    if (this.road.busy()) return;
    const eq = this.record()!;
    const anzahl = Number(eq.anzahl) || 1;
    if (!this.preview()) return this.printer.printRecord('equipment', { ...eq, anzahl });
    // the server's number can be another item's on this device
    const label = recordLabel('equipment', { ...eq, anzahl }, (key) => this.translate.instant(key));
    return this.printer.print({ ...label, anzahl });
  }

  /** From then on it can be changed here. */
  protected async umwandeln(): Promise<void> {
    const copy = await this.sent()!.takeOver();
    if (!copy) return;
    this.show(copy);
    this.preview.set(false);
    const text = (key: string): string => this.translate.instant(key);
    await this.overlays.presentAlert(text('EQUIPMENT.message4'), text('GENERAL.ALERTS.info'));
  }
}
