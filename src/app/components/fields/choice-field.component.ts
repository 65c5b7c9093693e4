import { Component, computed, input, output } from '@angular/core';

import type { Choice, Id } from '../../services/lists/search';
import { SelectComponent } from '../select/select.component';
import { FixedFieldComponent } from './fixed-field.component';

const MAKE = 'make';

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
        [items]="offered()"
        [scopevariable]="value()"
        [headerText]="title() || name()"
        [label]="name()"
        [defaultText]="none()"
        [nullauswahl]="none() !== undefined && !make()"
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
  /** Offers this first, for one that is missing: the owner makes it. */
  readonly make = input('');
  readonly fixed = input(false);

  /** Another one was chosen. */
  readonly chosen = output<Id>();
  readonly missing = output();

  protected readonly offered = computed<readonly Choice[]>(() => {
    const [make, none] = [this.make(), this.none()];
    if (!make) return this.items();
    const first = [{ id: MAKE, name: `+ ${make}` }];
    return none === undefined
      ? [...first, ...this.items()]
      : [...first, { id: 0, name: none }, ...this.items()];
  });

  /** Dashes only indent it among the others. */
  protected readonly text = computed(() =>
    this.items()
      .find(({ id }) => id === this.value())
      ?.name.replace(/^--+/, ''),
  );

  protected take(id: Id): void {
    if (id === MAKE) this.missing.emit();
    else if (id !== this.value()) this.chosen.emit(id);
  }
}
