import { Component, computed, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { ChoiceButtonsComponent } from '../../components/fields/choice-buttons.component';
import type { AnyPlace } from '../../services/elements/kinds';

/** What something new is on: an object, a room and so on, for a form with the class `fields`. */
@Component({
  selector: 'kind-field',
  imports: [ChoiceButtonsComponent, TranslatePipe],
  template: `
    <h2>{{ 'GENERAL.GENERAL.type' | translate }}</h2>
    <choice-buttons
      [name]="'GENERAL.GENERAL.type' | translate"
      [items]="items()"
      [value]="value()"
      (chosen)="chosen.emit($event)"
    />
  `,
  styles: ':host { display: block }',
})
export class KindFieldComponent {
  readonly kinds = input.required<readonly AnyPlace[]>();
  readonly value = input.required<AnyPlace | undefined>();
  readonly chosen = output<AnyPlace>();

  protected readonly items = computed(() =>
    this.kinds().map((value) => ({ value, label: value.label })),
  );
}
