import { Component, input, model, output } from '@angular/core';
import { IonInput, IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import {
  type Choice,
  ChoiceFieldComponent,
} from '../../components/helpers/picker/choice-field.component';
import { FixedFieldComponent } from '../../components/helpers/picker/fixed-field.component';
import { SuggestFieldComponent } from '../../components/helpers/picker/suggest-field.component';
import type { SqlValue } from '../../services/db/statements';
import type { Field } from './record-kind';

/** One of a record's fields, with its name, for a form with the class `fields`. */
@Component({
  selector: 'record-field',
  imports: [
    ChoiceFieldComponent,
    FixedFieldComponent,
    IonInput,
    IonTextarea,
    SuggestFieldComponent,
    TranslatePipe,
  ],
  template: `
    @let name = (field().label | translate) + (field().suffix ?? '');
    @if (field().input === 'choice') {
      <choice-field
        [name]="name"
        [items]="choices()"
        [value]="value()"
        [none]="'GENERAL.GENERAL.noselection' | translate"
        [fixed]="fixed()"
        (chosen)="value.set($event)"
      />
    } @else if (fixed()) {
      <fixed-field [name]="name" [value]="value()" />
    } @else {
      <h2>{{ name }}</h2>
      @if (field().input === 'long') {
        <ion-textarea
          fill="outline"
          [autoGrow]="true"
          [rows]="2"
          [attr.aria-label]="name"
          [value]="'' + (value() ?? '')"
          (ionInput)="value.set($event.detail.value ?? '')"
        />
      } @else if (field().suggest; as kind) {
        <suggest-field
          [typ]="kind"
          [label]="name"
          [value]="'' + (value() ?? '')"
          (valueChange)="value.set($event)"
          (taken)="taken.emit($event)"
        />
      } @else {
        <ion-input
          fill="outline"
          [inputmode]="INPUTMODE[field().input]"
          [attr.aria-label]="name"
          [value]="'' + (value() ?? '')"
          (ionInput)="value.set('' + ($event.detail.value ?? ''))"
        />
      }
    }
  `,
  styles: ':host { display: block }',
})
export class RecordFieldComponent {
  readonly field = input.required<Field>();
  readonly value = model.required<SqlValue>();
  readonly choices = input<readonly Choice[]>([]);
  /** It is only shown. */
  readonly fixed = input(false);
  /** A suggestion was tapped, and is the value by now. */
  readonly taken = output<string>();

  protected readonly INPUTMODE: Readonly<Record<string, string>> = {
    whole: 'numeric',
    decimal: 'decimal',
  };
}
