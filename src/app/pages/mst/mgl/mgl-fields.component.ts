import { Component, computed, inject, input, output } from '@angular/core';
import { IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { dateText, dayText } from '../../../components/datum/date-text';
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
import { PrioFieldComponent } from '../prio-field.component';
import { type Defect, needsReason, scheduled } from './mgl-data';
import type { MglLists } from './mgl-opening';

const DESCRIPTION: Field = {
  column: 'bezeichnung',
  label: 'MANGEL.EDIT.description',
  input: 'long',
};
const REMARK: Field = { column: 'anmerkung', label: 'MANGEL.EDIT.remark', input: 'long' };
const REMARKS = [
  { column: 'bemerkung_nf1', label: 'MANGEL.EDIT.remarksdeadline', input: 'text' },
  { column: 'bemerkung_nf2', label: 'MANGEL.EDIT.remarksnotes', input: 'text' },
] as const satisfies readonly Field[];

const RESPONSIBLE = ['eskuser1', 'eskuser2', 'eskuser3', 'eskuser4'] as const;

/** What is entered about a defect, for its form with the class `fields`. */
@Component({
  selector: 'mgl-fields',
  imports: [
    ChoiceFieldComponent,
    CompanyFieldComponent,
    DateTimePickerComponent,
    FixedFieldComponent,
    IonTextarea,
    PrioFieldComponent,
    RecordFieldComponent,
    TranslatePipe,
  ],
  templateUrl: './mgl-fields.component.html',
  styles: ':host { display: contents }',
})
export class MglFieldsComponent {
  private readonly configuration = inject(ConfigurationService);
  private readonly tools = inject(ToolsService);

  readonly mst = input.required<Defect>();
  readonly lists = input.required<MglLists>();
  /** The category is still to be chosen. */
  readonly direkt = input.required<boolean>();
  /** Name of the category, or its key. */
  readonly mangeltech_name = input.required<string>();

  readonly changed = output<Partial<Defect>>();

  protected readonly isAdmin = this.tools.isAdmin;
  protected readonly users = this.tools.users;
  protected readonly StatusListe = configuredList(this.conf('arMangelStatus'));
  protected readonly mangeltypen = configuredList(this.conf('mangelkats'));
  protected readonly responsible = RESPONSIBLE.slice(0, Number(this.conf('mangel_maxBea') || 1));
  protected readonly DESCRIPTION = DESCRIPTION;
  protected readonly REMARK = REMARK;
  protected readonly REMARKS = REMARKS;
  protected readonly needsReason = needsReason;
  protected readonly day = dayText;

  protected readonly datum_ma = computed(() => dateText(this.mst().datum_ma));

  protected change<Column extends keyof Defect>(column: Column, value: Defect[Column]): void {
    this.changed.emit({ [column]: value });
  }

  protected changeDate(date: string): void {
    if (date) this.changed.emit(scheduled(date, Number(this.conf('gew_raid')) || 0));
  }

  protected dateupdate(date: string): void {
    this.change('datum', converttoSQLiteDatetime(date));
  }

  private conf(key: string): string {
    return this.configuration.getConfvalue(key);
  }
}
