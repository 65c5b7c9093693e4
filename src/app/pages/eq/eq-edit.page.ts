import { Component, computed, effect, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../components/dialog/dialog-frame.component';
import type { DialogRef } from '../../components/dialog/dialog-ref';
import { CodeRowComponent } from '../../components/helpers/code/code-row.component';
import { ChoiceFieldComponent } from '../../components/helpers/picker/choice-field.component';
import type { Place } from '../../components/helpers/picker/place';
import { PlacePickerComponent } from '../../components/helpers/picker/place-picker.component';
import { SpezifikationenComponent } from '../../components/helpers/spezifikationen/spezifikationen.component';
import { Codes } from '../../services/codes/codes.service';
import { setChanged } from '../../services/codes/stored-codes';
import type { Db } from '../../services/db/db.service';
import {
  type Equipment,
  newEquipment,
  rowOf,
  setBezeichnung,
  storedEquipment,
} from '../../services/equipment/equipment';
import { SharedService } from '../../services/shared/shared.service';
import { MstFormBarComponent } from '../mst/mst-form-bar.component';
import { MstForm } from '../mst/mst-form';
import { RecordFieldComponent } from '../register/record-field.component';
import { FIELDS, type ShownEquipment, shownOf } from './eq-data';

/**
 * The form of one piece of equipment. However it is left, it hands back the item as it was shown, saved
 * or not; nothing when there was none to show.
 */
@Component({
  selector: 'app-eq-edit',
  imports: [
    ChoiceFieldComponent,
    CodeRowComponent,
    DialogFrameComponent,
    MstFormBarComponent,
    PlacePickerComponent,
    RecordFieldComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './eq-edit.page.html',
  styles: 'code-row { margin-top: 16px }',
})
export class EqEditPage extends MstForm<'equipment', Equipment> {
  declare readonly dialog: DialogRef<ShownEquipment>;
  private readonly codes = inject(Codes);
  private readonly objekte = inject(SharedService).objekte;

  /** The item on this device, 0 for a new one. */
  readonly id = input(0);
  /** The tag of a new one. */
  readonly rfid = input('');
  /** Opened from an inventory: the item keeps its tag and, unless it strayed, its place. */
  readonly aus_inventur = input(false);
  readonly is_outlier = input(false);

  protected readonly element = 'equipment';
  protected readonly added = 'EQUIPMENT.message7';
  protected readonly updated = 'EQUIPMENT.message8';
  protected override readonly numberFields = { anzahl: FIELDS.count.label };
  protected readonly missingIn = () => [];
  protected readonly rowOf = (eq: Equipment) => rowOf(eq, this.tools.userId());

  protected readonly FIELDS = FIELDS;
  protected readonly users = this.tools.users;
  protected readonly withEquipment = computed(() =>
    this.objekte().filter(({ module }) => module?.includes('lagerverwaltung')),
  );
  protected readonly staysInPlace = computed(() => this.aus_inventur() && !this.is_outlier());

  constructor() {
    super();
    effect(() => {
      const eq = this.mst();
      this.dialog.result = eq && shownOf(eq);
    });
  }

  protected async getMST(): Promise<Equipment | undefined> {
    if (this.id()) return storedEquipment(this.db, 'id', this.id());
    return newEquipment(this.codes.newCode(), this.rfid(), this.tools.userId());
  }

  protected override async storeFields(id: number, tx: Db): Promise<void> {
    await tx.query(setBezeichnung(id));
    await super.storeFields(id, tx);
  }

  protected photosOf({ id, objekt_id }: Equipment) {
    return {
      pfad: 'eqbilder',
      objekt_id,
      itemid: 0,
      changed: () => this.db.querybatch(setChanged('equipment', id)),
    } as const;
  }

  protected override async save(): Promise<boolean> {
    if (!(await super.save())) return false;
    const stored = await storedEquipment(this.db, 'id', this.mst()!.id);
    if (stored) this.patch({ bezeichnung2: stored.bezeichnung2 });
    return true;
  }

  protected placeOf({ objekt_id, gebaeude_id, geschoss, raum_id }: Equipment): Place {
    return { objekt_id, geb_id: gebaeude_id, etage_id: geschoss, raum_id };
  }

  /** The floor follows its room at once: an inventory asks where the item is, saved or not. */
  protected move({ objekt_id, geb_id, etage_id, raum_id }: Place): void {
    this.patch({ objekt_id, gebaeude_id: geb_id, geschoss: etage_id, raum_id });
  }
}
