import { Component, computed, inject, input, output } from '@angular/core';
import { IonRange, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { converttoJSDate, converttoSQLiteDate } from '../../../services/formats/dates';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { ToolsService } from '../../../services/state/tools.service';
import { RecordFieldComponent } from '../../record/record-field.component';
import type { Field } from '../../record/record-kind';
import { CompanyFieldComponent } from '../company-field.component';
import { PrioFieldComponent } from '../prio-field.component';
import { standardTextMay } from '../standard-text';
import { type Measure, PEOPLE, switched } from './mn-data';
import type { MnLists } from './mn-opening';

const DESCRIPTION: Field = { column: 'beschreibung', label: 'MN.EDIT.description', input: 'long' };
const COST: Field = { column: 'kosten', label: 'MN.EDIT.cost', input: 'decimal' };

/** What is entered about a measure, for its form with the class `fields`. */
@Component({
  selector: 'mn-fields',
  imports: [
    ChoiceFieldComponent,
    CompanyFieldComponent,
    DateTimePickerComponent,
    IonRange,
    IonToggle,
    PrioFieldComponent,
    RecordFieldComponent,
    TranslatePipe,
  ],
  templateUrl: './mn-fields.component.html',
  styleUrl: './mn-fields.component.css',
})
export class MnFieldsComponent {
  private readonly tools = inject(ToolsService);
  private readonly mayReplace = standardTextMay();

  readonly mn = input.required<Measure>();
  readonly lists = input.required<MnLists>();

  readonly changed = output<Partial<Measure>>();

  protected readonly isAdmin = this.tools.isAdmin;
  protected readonly users = this.tools.users;
  protected readonly people = PEOPLE.slice(
    0,
    Math.max(2, Number(inject(ConfigurationService).getConfvalue('mn_maxBea')) || 0),
  );
  protected readonly DESCRIPTION = DESCRIPTION;
  protected readonly COST = COST;
  protected readonly DATES = [
    { column: 'ultimatum', label: 'MN.deadline', suffix: '' },
    { column: 'done_by_datum', label: 'MN.EDIT.carriedout', suffix: '' },
    { column: 'nkt1', label: 'MN.EDIT.followup', suffix: ' 1' },
    { column: 'nkt2', label: 'MN.EDIT.followup', suffix: ' 2' },
  ] as const;

  protected readonly mndone = computed(() => !!converttoJSDate(this.mn().done));

  /** Takes an entry of the catalogue, with its text; 0 for none, which leaves the text. */
  protected async getstmn(ref: number): Promise<void> {
    const { mnkatalog } = this.lists();
    const text = mnkatalog.find(({ id }) => id === ref)?.name;
    if (text === undefined) this.changed.emit({ ref });
    else if (await this.mayReplace(this.mn().beschreibung, mnkatalog))
      this.changed.emit({ ref, beschreibung: text });
  }

  protected getbearbeiterid(column: (typeof PEOPLE)[number], id: number): void {
    this.changed.emit({ [column]: id });
  }

  protected changeDate(column: (typeof this.DATES)[number]['column'], datum: string): void {
    this.changed.emit({ [column]: converttoSQLiteDate(datum) });
  }

  protected done(done: boolean): void {
    this.changed.emit(switched(this.mn(), done));
  }
}
