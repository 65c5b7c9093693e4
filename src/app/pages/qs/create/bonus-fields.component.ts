/*
 * Shows the fields for the bonus or malus of a check and reports each change to the parent. The
 * component keeps no copy of the check: it displays the `check` input and emits only the changed
 * columns, so a change lasts only if the parent puts it into the check it passes in. While
 * `bm_typ` is 0, the other fields are hidden, but their values aren't cleared here.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { IonInput } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { LanguageService } from '../../../services/language/language.service';
import { ToolsService } from '../../../services/state/tools.service';
import type { NewCheck } from './create-check';

/** What the result of a check will cost or bring, for its form with the class `fields`. */
@Component({
  selector: 'bonus-fields',
  imports: [ChoiceFieldComponent, DateTimePickerComponent, IonInput, TranslatePipe],
  template: `
    <choice-field
      [name]="'MODALS.qsersteller.bm' | translate"
      [items]="bonustypen()"
      [value]="check().bm_typ"
      [none]="'GENERAL.GENERAL.noselection' | translate"
      (chosen)="changed.emit({ bm_typ: +$event })"
    />
    @if (check().bm_typ) {
      <choice-field
        [name]="'MODALS.qsersteller.decision' | translate"
        [title]="'GENERAL.GENERAL.users' | translate"
        [items]="users()"
        [value]="check().bm_user"
        [none]="'GENERAL.FM.noselect' | translate"
        (chosen)="changed.emit({ bm_user: +$event })"
      />
      @for (date of DATES; track date.column) {
        @let name = date.label | translate;
        <h2>{{ name }}</h2>
        <app-datetimepicker
          [field_id]="date.column"
          [label]="name"
          [emitchange]="true"
          [showclear]="true"
          [modelvariable]="check()[date.column]"
          (do)="changeDate(date.column, $event)"
        />
      }
      <h2>{{ 'MODALS.qsersteller.amount' | translate }}</h2>
      <ion-input
        fill="outline"
        [aria-label]="'MODALS.qsersteller.amount' | translate"
        [value]="check().bm_hoehe"
        (ionInput)="changed.emit({ bm_hoehe: $event.detail.value ?? '' })"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class BonusFieldsComponent {
  private readonly language = inject(LanguageService);
  private readonly translate = inject(TranslateService);

  readonly check = input.required<NewCheck>();
  readonly changed = output<Partial<NewCheck>>();

  protected readonly users = inject(ToolsService).users;
  protected readonly bonustypen = computed(() => {
    // Read only for its effect: `instant` is no signal, so without this the names would stay in
    // the old language after a switch.
    this.language.selected();
    // Ids start at 1, giving bonus 1 and malus 2, because 0 stands for no choice and hides the
    // other fields.
    return ['bonus', 'malus'].map((key, i) => ({
      id: i + 1,
      name: this.translate.instant(`MODALS.qsersteller.${key}`),
    }));
  });
  /**
   * `column` is both the key that is read from the check and the one that is emitted. `as const`
   * keeps the three names as literal types, on which the parameter of `changeDate` relies.
   */
  protected readonly DATES = [
    { column: 'bm_festgelegt', label: 'MODALS.qsersteller.commited' },
    { column: 'bm_gab', label: 'MODALS.qsersteller.validfrom' },
    { column: 'bm_gbis', label: 'MODALS.qsersteller.validuntil' },
  ] as const;

  protected changeDate(column: (typeof this.DATES)[number]['column'], datum: string): void {
    this.changed.emit({ [column]: datum });
  }
}
