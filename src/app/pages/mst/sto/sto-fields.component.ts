/*
 * Shows what is entered about a fault and hands each change on as a partial record through
 * `changed`; the `mst` input is only read, never written. A change is visible here once `mst`
 * brings it back, which also recalculates the deadline text and the subcategories on offer. Values
 * that depend on each other, such as priority and deadline, leave in one emission, so that the two
 * cannot drift apart.
 */
import { Component, computed, inject, input, type OnInit, output } from '@angular/core';
import { IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { dateText } from '../../../components/datum/date-text';
import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../../components/fields/fixed-field.component';
import { converttoSQLiteDatetime } from '../../../services/formats/dates';
import { configuredList } from '../../../services/lists/configured-list';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { ToolsService } from '../../../services/state/tools.service';
import { RecordFieldComponent } from '../../record/record-field.component';
import type { Field } from '../../record/record-kind';
import { CompanyFieldComponent } from '../company-field.component';
import { mainCategories, subCategories, withMain } from './sto-categories';
import { type Fault, withDeadline } from './sto-data';
import type { StoLists } from './sto-opening';

const DESCRIPTION: Field = {
  column: 'beschreibung',
  label: 'STO.EDIT.description',
  input: 'long',
};
const REMARK: Field = { column: 'st_anmerkung', label: 'STO.EDIT.remark', input: 'long' };

/** Accounts that have another name for whoever has told of a fault. */
const WITH_CC = ['plo', 'plo_test', 'divezoda'];

/** What is entered about a fault, for its form with the class `fields`. */
@Component({
  selector: 'sto-fields',
  imports: [
    ChoiceFieldComponent,
    CompanyFieldComponent,
    DateTimePickerComponent,
    FixedFieldComponent,
    IonInput,
    RecordFieldComponent,
    TranslatePipe,
  ],
  templateUrl: './sto-fields.component.html',
  styles: ':host { display: contents }',
})
export class StoFieldsComponent implements OnInit {
  private readonly configuration = inject(ConfigurationService);
  private readonly tools = inject(ToolsService);

  readonly mst = input.required<Fault>();
  readonly lists = input.required<StoLists>();

  readonly changed = output<Partial<Fault>>();

  protected readonly isAdmin = this.tools.isAdmin;
  protected readonly users = this.tools.users;
  /**
   * `conf` is called while the fields are initialised, so `configuration` has to stay above these
   * lines. The texts are read once for each form.
   */
  protected readonly StatusListe = configuredList(this.conf('arStoStatus'));
  protected readonly UserMelder = configuredList(this.conf('arStoMelder'));
  protected readonly withCc = WITH_CC.includes(this.conf('sco'));
  protected readonly DESCRIPTION = DESCRIPTION;
  protected readonly REMARK = REMARK;

  /** Who has had the fault when it was opened: the name of somebody who is no user stands there alone. */
  protected holder = { id: 0, name: '' };

  protected readonly frist = computed(() => dateText(this.mst().datum, 'HH:mm'));
  protected readonly kategorien1 = computed(() => mainCategories(this.lists().kategorien));
  protected readonly kategorien2 = computed(() =>
    subCategories(this.lists().kategorien, this.mst()),
  );

  ngOnInit(): void {
    // Required inputs have no value yet while the class is constructed, so they are read here.
    // This happens once: the holder stays the one from the opening, whatever is chosen later.
    const { bearbeiter, st_erfasser } = this.mst();
    this.holder = { id: bearbeiter ?? 0, name: st_erfasser ?? '' };
  }

  protected entrust(bearbeiter: number): void {
    const { id, name } = this.holder;
    // With holder 1, choosing 3 emits the id alone, and choosing 1 again brings the holder's name
    // back with it. Spreading `false` adds nothing.
    this.changed.emit({ bearbeiter, ...(bearbeiter === id && { st_erfasser: name }) });
  }

  protected getselectidkat1(id: number): void {
    // Main category and subcategory change together, since the old subcategory may not belong to
    // the new main one.
    this.changed.emit(withMain(this.lists().kategorien, this.mst(), id));
  }

  protected changeDate(datum: string): void {
    // An emptied picker is ignored, which keeps a creation date to count the deadline from.
    if (datum) this.schedule({ cdate: converttoSQLiteDatetime(datum) });
  }

  /** Creation date and priority move the deadline. A stored fault keeps its own until then. */
  protected schedule(values: Pick<Fault, 'cdate'> | Pick<Fault, 'st_prioritaet'>): void {
    // The new values lie over the old fault, so the deadline is counted from what was just chosen.
    // 14:30 with a priority of one hour gives 15:30.
    const mst = { ...this.mst(), ...values };
    const prio = this.lists().prio.find(({ id }) => id === mst.st_prioritaet);
    this.changed.emit({ ...values, datum: withDeadline(mst, prio).datum });
  }

  private conf(key: string): string {
    return this.configuration.getConfvalue(key);
  }
}
