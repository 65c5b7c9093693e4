import { Component, computed, input, output } from '@angular/core';

import { SelectComponent } from '../select/select.component';
import type { Id } from '../such-liste/rows';
import { FixedFieldComponent } from './fixed-field.component';

export interface Choice {
  readonly id: Id;
  readonly name: string;
}

/** One of several, below its name, for a form with the class `fields`; just its text when fixed. */
@Component({
  selector: 'choice-field',
  imports: [FixedFieldComponent, SelectComponent],
  template: `
    @if (fixed()) {
      <fixed-field [name]="name()" [value]="text() ?? none() ?? ''" />
    } @else {
      <h2>{{ name() }}</h2>
      <single-select
        textfeld="name"
        [items]="items()"
        [scopevariable]="value()"
        [headerText]="title() || name()"
        [label]="name()"
        [defaultText]="none()"
        [nullauswahl]="none() !== undefined"
        (do)="take($event)"
      />
    }
  `,
  styles: ':host { display: block }',
})
export class ChoiceFieldComponent {
  readonly name = input.required<string>();
  readonly items = input.required<readonly Choice[]>();
  readonly value = input.required<Id | null>();
  /** Of the dialog, if it isn't the name. */
  readonly title = input('');
  /** Offers this for no choice; without it there has to be one. */
  readonly none = input<string>();
  readonly fixed = input(false);

  /** Another one was chosen. */
  readonly chosen = output<Id>();

  /** Dashes only indent it among the others. */
  protected readonly text = computed(() =>
    this.items()
      .find(({ id }) => id === this.value())
      ?.name.replace(/^--+/, ''),
  );

  protected take(id: Id): void {
    if (id !== this.value()) this.chosen.emit(id);
  }
}
