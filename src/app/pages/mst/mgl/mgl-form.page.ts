import { Component, computed, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { mapOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { FixedFieldComponent } from '../../../components/fields/fixed-field.component';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import { PLACE_BY_MST } from '../../../services/elements/kinds';
import { converttoSQLiteDatetime, getlocalDate } from '../../../services/formats/dates';
import { defectPictures } from '../../../services/pictures/record-pictures';
import type { DefectInfo } from '../../../services/state/parameters.service';
import { ModuleForm } from '../../record/module-form';
import { ModuleFormBarComponent } from '../../record/module-form-bar.component';
import { elementOf } from '../elements';
import { DocviewerPage } from './docviewer.page';
import { type Defect, needsReason, rowOf } from './mgl-data';
import { MglFieldsComponent } from './mgl-fields.component';
import { type MglLists, openDefect } from './mgl-opening';

addIcons({ mapOutline });

/** The form of one defect. */
@Component({
  selector: 'app-mst-mgl-edit',
  imports: [
    BarButtonComponent,
    DialogFrameComponent,
    FixedFieldComponent,
    MglFieldsComponent,
    ModuleFormBarComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './mgl-form.page.html',
  styles: 'bar-button { flex: 1 }',
})
export class MstMglEditPage extends ModuleForm<'mangel', Defect> {
  /** The defect to edit, 0 for a new one; the other inputs are what that starts with. */
  readonly mglid = input(0);
  readonly typ = input('');
  readonly mstname = input('');
  readonly selectedItem = input(0);
  readonly selectedObjekt_id = input(0);
  readonly mangeltyp = input('');
  readonly mangeltech_id = input(0);
  readonly ref_id = input(0);
  readonly ref_typ = input<DefectInfo['ref_typ']>('');

  protected readonly element = 'mangel';
  protected readonly added = 'MANGEL.EDIT.message2';
  protected readonly updated = 'MANGEL.EDIT.message1';
  protected readonly rowOf = rowOf;

  protected readonly lists = signal<MglLists>({ prio: [], adressen: [], kategorien: [] });
  protected readonly titelstandort = signal('');
  protected readonly geb_id = signal(0);
  /** It came without the category that the account wants: until it is stored, that is chosen here. */
  protected readonly direkterMangel = signal(false);

  protected readonly typtext = computed(() => PLACE_BY_MST[elementOf(this.record()!).typ].label);
  protected readonly kategorie = computed(() =>
    this.lists().kategorien.find(({ id }) => id === this.record()!.mangeltech_id),
  );

  protected async getRecord(): Promise<Defect | undefined> {
    const info = {
      mglid: this.mglid(),
      typ: this.typ(),
      mstname: this.mstname(),
      selectedItem: this.selectedItem(),
      selectedObjekt_id: this.selectedObjekt_id(),
      mangeltyp: this.mangeltyp(),
      mangeltech_id: this.mangeltech_id(),
      ref_id: this.ref_id(),
      ref_typ: this.ref_typ(),
    };
    const opened = await openDefect(this.db, this.translate, info, {
      userId: this.tools.userId(),
      conf: (key) => this.configuration.getConfvalue(key),
    });
    if (!opened) return undefined;
    this.lists.set(opened);
    this.titelstandort.set(opened.mstname);
    this.geb_id.set(opened.geb_id);
    this.direkterMangel.set(this.lacksCategory(opened.record));
    return opened.record;
  }

  protected missingIn(record: Defect): string[] {
    const missing = {
      'MANGEL.typen': this.lacksCategory(record),
      'MANGEL.EDIT.description': !record.bezeichnung?.trim(),
      'MANGEL.EDIT.reason': needsReason(record) && !record.begruendung,
    };
    return Object.entries(missing).flatMap(([key, is]) => (is ? key : []));
  }

  protected override completed({ id, mangeltech_id, mangeltyp }: Defect): Partial<Defect> {
    const changed = id ? { change: converttoSQLiteDatetime(getlocalDate()) } : {};
    // a stored one may be of maintenance or an assessment, whatever its category
    const isOther = !!id && ['ih', 'zb'].includes(mangeltyp ?? '');
    if (!this.direkterMangel() || isOther) return changed;
    const gw = mangeltech_id === this.configured('techstruktur_mangelgw');
    return { ...changed, mangeltyp: gw ? 'gw' : 'normal' };
  }

  protected override async save(): Promise<boolean> {
    const saved = await super.save();
    if (saved) this.direkterMangel.set(false);
    return saved;
  }

  protected photosOf({ objekt_id, zb_id, qc_id }: Defect) {
    return {
      pfad: defectPictures({ zb_id, qc_id }),
      objekt_id: qc_id || zb_id || (objekt_id ?? 0),
      itemid: 0,
    };
  }

  protected async doShowDocs(): Promise<void> {
    await this.dialogs.openDialog(DocviewerPage, {
      dataid: this.geb_id(),
      titel: this.translate.instant('GENERAL.ALERTS.openplans'),
      typ: 'gebaeude',
      extension: 'pdf',
      farbe: 'mst',
    });
  }

  private lacksCategory({ mangeltech_id }: Defect): boolean {
    return !mangeltech_id && this.configured('techstruktur_mangel') > 0;
  }

  private configured(key: string): number {
    return Number(this.configuration.getConfvalue(key)) || 0;
  }
}
