import { booleanAttribute, Component, computed, input, output } from '@angular/core';

import type { Choice, Id } from '../../services/lists/search';
import { SelectComponent } from '../select/select.component';
import { FixedFieldComponent } from './fixed-field.component';
import { withStored } from './stored-choice';

const MAKE = 'make';

/** One of several, below its name, for a form with the class `fields`; just its text when fixed. */
@Component({
  selector: 'choice-field',
  imports: [FixedFieldComponent, SelectComponent],
  template: `
    @if (fixed()) {
      <fixed-field [name]="name()" [value]="text() ?? none() ?? ''" />
    } @else if (empty() && !offered().length) {
      <h2>{{ name() }}</h2>
      <p>{{ empty() }}</p>
    } @else {
      <h2>{{ name() }}</h2>
      <single-select
        textfeld="name"
        [items]="offered()"
        [scopevariable]="value()"
        [headerText]="title() || name()"
        [label]="name()"
        [defaultText]="none()"
        [emptyText]="ask()"
        [nullauswahl]="none() !== undefined && !make()"
        (do)="take($event)"
      />
    }
  `,
  styles: `
    :host {
      display: block;
    }
    p {
      margin: 0;
    }
  `,
})
export class ChoiceFieldComponent {
  readonly name = input.required<string>();
  readonly items = input.required<readonly Choice[]>();
  readonly value = input.required<Id | null>();
  /** Of the dialog, if it isn't the name. */
  readonly title = input('');
  /** Offers this for no choice; without it there has to be one. */
  readonly none = input<string>();
  /** Asks for a choice in the field while there is none. */
  readonly ask = input('');
  /** Offers this first, for one that is missing: the owner makes it. */
  readonly make = input('');
  readonly fixed = input(false);
  /** Stands here while there is nothing to choose. */
  readonly empty = input('');
  /** What the record has stays a choice, also when it is no longer on offer. */
  readonly ofRecord = input(false, { transform: booleanAttribute });
  /** Where that may have its name. */
  readonly known = input<readonly Choice[]>([]);

  /** Another one was chosen. */
  readonly chosen = output<Id>();
  readonly missing = output();

  private readonly choices = withStored(this.items, this.value, (id, unknown) => {
    if (!this.ofRecord()) return undefined;
    return { id, name: this.known().find((each) => each.id === id)?.name || unknown };
  });
  protected readonly offered = computed<readonly Choice[]>(() => {
    const [make, none] = [this.make(), this.none()];
    if (!make) return this.choices();
    const first = [{ id: MAKE, name: `+ ${make}` }];
    return none === undefined
      ? [...first, ...this.choices()]
      : [...first, { id: 0, name: none }, ...this.choices()];
  });

  /** Dashes only indent it among the others. */
  protected readonly text = computed(() =>
    this.choices()
      .find(({ id }) => id === this.value())
      ?.name.replace(/^--+/, ''),
  );

  protected take(id: Id): void {
    if (id === MAKE) this.missing.emit();
    else if (id !== this.value()) this.chosen.emit(id);
  }
}
