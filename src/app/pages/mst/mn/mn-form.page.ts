import { Component, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { FixedFieldComponent } from '../../../components/fields/fixed-field.component';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import type { MeasureOrigin } from '../../../services/evaluation/checks/measure-origins';
import { measurePictures } from '../../../services/pictures/record-pictures';
import { ModuleForm } from '../../record/module-form';
import { ModuleFormBarComponent } from '../../record/module-form-bar.component';
import { type Measure, rowOf } from './mn-data';
import { MnFieldsComponent } from './mn-fields.component';
import { type MeasuredOn, missingIn, type MnLists, openMeasure } from './mn-opening';

/** The form of one measure, whatever it comes from. Its inputs are those of `MeasureInfo`. */
@Component({
  selector: 'app-mn-edit',
  imports: [
    DialogFrameComponent,
    FixedFieldComponent,
    MnFieldsComponent,
    ModuleFormBarComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './mn-form.page.html',
})
export class MnEditPage extends ModuleForm<'massnahmen', Measure> {
  /** The measure to edit, 0 for a new one; the other inputs are what that starts with. */
  readonly mid = input(0);
  readonly catid = input(0);
  readonly selectedObjekt_id = input(0);
  readonly reftyp = input<MeasureOrigin>('Standart');
  readonly refid = input(0);
  readonly komp = input(0);
  readonly questid = input(0);
  readonly selectedItem = input(0);
  readonly typ = input('');

  protected readonly element = 'massnahmen';
  protected readonly added = 'MN.EDIT.message4';
  protected readonly updated = 'MN.EDIT.message3';
  protected override readonly numberFields = { kosten: 'MN.EDIT.cost' };
  protected readonly missingIn = missingIn;
  protected readonly rowOf = rowOf;

  protected readonly lists = signal<MnLists>({ prio: [], mnkatalog: [], adressen: [] });
  protected readonly on = signal<MeasuredOn>({ kind: '', name: '' });

  protected async getRecord(): Promise<Measure | undefined> {
    const opened = await openMeasure(this.db, this.translate, {
      mid: this.mid(),
      catid: this.catid(),
      selectedObjekt_id: this.selectedObjekt_id(),
      reftyp: this.reftyp(),
      refid: this.refid(),
      komp: this.komp(),
      questid: this.questid(),
      selectedItem: this.selectedItem(),
      typ: this.typ(),
    });
    if (!opened) return undefined;
    this.lists.set(opened);
    this.on.set(opened.on);
    return opened.mn;
  }

  protected photosOf(mn: Measure) {
    return { pfad: measurePictures(mn), objekt_id: mn.aid, itemid: 0 };
  }
}
