/*
 * Gives the shared sending form what is particular to a fault: how it is read or begun, what it
 * still lacks, which names go with it and where its photos belong. `getRecord` passes the inputs
 * to `openFault`, fills the lists and the title, and returns the record. The texts about the place
 * follow from that record, not from the inputs, so a stored fault needs nothing but its id.
 */
import { Component, computed, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { FixedFieldComponent } from '../../../components/fields/fixed-field.component';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import { PLACE_BY_MST } from '../../../services/elements/kinds';
import { faultPictures } from '../../../services/pictures/record-pictures';
import { ModuleFormBarComponent } from '../../record/module-form-bar.component';
import { SendingForm } from '../../record/sending-form';
import { WhileSendingDirective } from '../../record/while-sending.directive';
import { ReportedRecordsComponent } from '../reported-records.component';
import { faultElement, type Fault, rowOf, storedFault } from './sto-data';
import { StoFieldsComponent } from './sto-fields.component';
import { missingIn, namesOf, openFault, type StoLists } from './sto-opening';

/** The form of one fault. */
@Component({
  selector: 'app-mst-sto-edit',
  imports: [
    DialogFrameComponent,
    FixedFieldComponent,
    IonButton,
    ModuleFormBarComponent,
    ReportedRecordsComponent,
    SpezifikationenComponent,
    StoFieldsComponent,
    TranslatePipe,
  ],
  templateUrl: './sto-form.page.html',
  hostDirectives: [WhileSendingDirective],
})
export class MstStoEditPage extends SendingForm<'stoerungen', Fault> {
  /** The fault to edit, 0 for a new one; the other inputs are what that starts with. */
  readonly stoid = input(0);
  readonly typ = input('');
  readonly mstname = input('');
  readonly selectedItem = input(0);
  readonly selectedObjekt_id = input(0);
  readonly ref_id = input(0);
  readonly akt_id = input(0);
  readonly quest_id = input(0);
  readonly beschreibung = input('');

  protected readonly element = 'stoerungen';
  protected readonly added = 'STO.EDIT.message2';
  protected readonly updated = 'STO.EDIT.message1';
  protected readonly rowOf = rowOf;
  protected readonly reread = storedFault;

  /**
   * Empty until `getRecord` has an answer, so that there is a valid value to read before that.
   */
  protected readonly lists = signal<StoLists>({ prio: [], kategorien: [], adressen: [] });
  protected readonly titelstandort = signal('');

  /**
   * There is no record while the form is opening. The assertion holds only because a computed runs
   * when it is first read, so read this, `typtext` and `where` only after the record has come.
   */
  protected readonly on = computed(() => faultElement(this.record()!));
  protected readonly typtext = computed(() => PLACE_BY_MST[this.on().typ].label);
  /** A building is spoken of as an object. */
  protected readonly where = computed(() =>
    this.on().typ === 'Gebaeude' ? 'Objekt' : this.on().typ,
  );

  /** The question of a quick check says what is wrong, the equipment of an activity doesn't. */
  protected missingIn(fault: Fault): string[] {
    // With an activity, 'Leiter: ' alone still counts as a missing description and 'Leiter:
    // Sprosse lose' doesn't. Otherwise an empty text is passed, and the question itself is enough.
    return missingIn(fault, fault.akt_id ? this.beschreibung() : '');
  }

  protected async getRecord(): Promise<Fault | undefined> {
    const info = {
      stoid: this.stoid(),
      typ: this.typ(),
      mstname: this.mstname(),
      selectedItem: this.selectedItem(),
      selectedObjekt_id: this.selectedObjekt_id(),
      ref_id: this.ref_id(),
      akt_id: this.akt_id(),
      quest_id: this.quest_id(),
      beschreibung: this.beschreibung(),
    };
    // The inputs have been read before this wait, so a later change to them doesn't reach the
    // fault that is being opened.
    const opened = await openFault(this.db, this.translate, info, {
      userId: this.tools.userId(),
      users: this.tools.users(),
      conf: (key) => this.configuration.getConfvalue(key),
    });
    // Without a fault to open, lists and title stay as they were.
    if (!opened) return undefined;
    // `opened` carries the lists beside record and name. They are set before the record is
    // returned, so the choices are there when it appears.
    this.lists.set(opened);
    this.titelstandort.set(opened.mstname);
    return opened.record;
  }

  /**
   * The names are looked up from the ids in the record and the users known at that moment.
   */
  protected override completed(record: Fault): Partial<Fault> {
    return namesOf(record, this.tools.users());
  }

  /**
   * The first id that isn't 0 wins: activity 6 on object 4 gives 6, and without activity and quick
   * check it is 4. `pfad` is chosen from the same two ids, so change both together, or photos end
   * up under an id that doesn't fit their folder.
   */
  protected photosOf({ objekt_id, ref_id, akt_id }: Fault) {
    return {
      pfad: faultPictures({ ref_id, akt_id }),
      objekt_id: akt_id || ref_id || (objekt_id ?? 0),
      itemid: this.selectedItem(),
    };
  }
}
