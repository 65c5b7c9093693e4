import { Component, computed, inject, input, model, output } from '@angular/core';
import { IonInput, IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { dayText } from '../../components/datum/date-text';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../components/fields/fixed-field.component';
import { NumberFieldDirective } from '../../components/fields/number-field.directive';
import { SuggestFieldComponent } from '../../components/fields/suggest-field.component';
import { isUnclear, showNumber } from '../../services/formats/numbers';
import { LanguageService } from '../../services/language/language.service';
import type { Choice } from '../../services/lists/search';
import type { Field, FormRecord } from './record-kind';

/** One of a record's fields, with its name, for a form with the class `fields`. */
@Component({
  selector: 'record-field',
  imports: [
    ChoiceFieldComponent,
    FixedFieldComponent,
    IonInput,
    IonTextarea,
    NumberFieldDirective,
    SuggestFieldComponent,
    TranslatePipe,
  ],
  template: `
    @let name = (field().label | translate) + (field().suffix ?? '');
    @if (field().input === 'choice') {
      <choice-field
        ofRecord
        [name]="name"
        [title]="field().title ? (field().title! | translate) : ''"
        [items]="choices()"
        [value]="shown()"
        [none]="field().none ?? 'GENERAL.GENERAL.noselection' | translate"
        [fixed]="fixed()"
        (chosen)="value.set($event)"
      />
    } @else if (fixed()) {
      <fixed-field [name]="name" [value]="shown()" />
    } @else {
      <h2>{{ name }}</h2>
      @if (field().input === 'long') {
        <ion-textarea
          fill="outline"
          [autoGrow]="true"
          [rows]="2"
          [attr.aria-label]="name"
          [value]="'' + (shown() ?? '')"
          (ionInput)="value.set($event.detail.value ?? '')"
        />
      } @else if (field().suggest; as kind) {
        <suggest-field
          [typ]="kind"
          [label]="name"
          [value]="'' + (shown() ?? '')"
          (valueChange)="value.set($event)"
          (taken)="taken.emit($event)"
        />
      } @else if (numberKind(); as kind) {
        <ion-input
          fill="outline"
          [inputmode]="kind === 'whole' ? 'numeric' : 'decimal'"
          [attr.aria-label]="name"
          [numberField]="kind"
          [(number)]="value"
        />
        @if (outside(); as range) {
          <p>{{ 'REGISTER.range' | translate: range }}</p>
        }
      } @else {
        <ion-input
          fill="outline"
          [attr.aria-label]="name"
          [value]="'' + (shown() ?? '')"
          (ionInput)="value.set('' + ($event.detail.value ?? ''))"
        />
      }
    }
  `,
  styles: `
    :host {
      display: block;
    }
    p {
      margin: 4px 0 0;
      color: var(--ion-color-danger);
    }
  `,
})
export class RecordFieldComponent {
  private readonly language = inject(LanguageService);

  readonly field = input.required<Field>();
  readonly value = model.required<FormRecord[string]>();
  readonly choices = input<readonly Choice[]>([]);
  /** It is only shown. */
  readonly fixed = input(false);
  /** A suggestion was tapped, and is the value by now. */
  readonly taken = output<string>();

  protected readonly numberKind = computed(() => {
    const { input } = this.field();
    return input === 'whole' || input === 'decimal' ? input : undefined;
  });
  /** The range that the number is not in. */
  protected readonly outside = computed(() => {
    const number = Number(this.value());
    const [from, to] = this.field().range?.() ?? [];
    return from && to && number && (number < from || number > to) ? { from, to } : undefined;
  });
  /** By all but the fields that numbers are typed into. */
  protected readonly shown = computed(() => {
    const value = this.value();
    if (this.numberKind()) return showNumber(value, this.language.selected());
    if (isUnclear(value)) return value.typed;
    return this.field().input === 'read' ? dayText(value?.toString()) : value;
  });
}
