import {
  Component,
  computed,
  input,
  model,
  output,
  signal,
  type WritableSignal,
} from '@angular/core';
import { IonButton, IonCheckbox, IonIcon, IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { close, filter, search } from 'ionicons/icons';

import { ChoiceButtonsComponent } from '../../../components/fields/choice-buttons.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { NumberFieldDirective } from '../../../components/fields/number-field.directive';
import { SuggestFieldComponent } from '../../../components/fields/suggest-field.component';
import { drawn } from '../../../services/screen/drawn';
import type { Params } from '../../../services/server/address';
import type { SearchField } from '../../../services/transfer/download/download-search';

addIcons({ close, filter, search });

/**
 * Rows, which stand between its tags, with the fields that they are found by. A wide screen shows both,
 * a phone the fields in place of the rows while these are to be changed, or while there are none.
 */
@Component({
  selector: 'search-pane',
  imports: [
    ChoiceButtonsComponent,
    ChoiceFieldComponent,
    IonButton,
    IonCheckbox,
    IonIcon,
    IonInput,
    NumberFieldDirective,
    SuggestFieldComponent,
    TranslatePipe,
  ],
  templateUrl: './search-pane.component.html',
  styleUrl: './search-pane.component.css',
  host: { '[class.refining]': 'refining()', '[class.found]': 'found()' },
})
export class SearchPaneComponent<Filter extends Params> {
  readonly fields = input.required<readonly SearchField<Filter>[]>();
  readonly filter = input.required<WritableSignal<Filter>>();
  /** There are rows. */
  readonly found = input.required<boolean>();
  /** The fields narrow what is on the device, and can be emptied. */
  readonly narrows = input(false);
  /** False while something has to be chosen first; without a value there is no button yet. */
  readonly ready = input<boolean | undefined>(true);
  readonly refining = model(false);

  /** What is on the device can be seen before it can be narrowed. */
  private readonly rowsDrawn = signal(false);
  protected readonly offered = computed(() =>
    this.narrows() && !this.rowsDrawn()
      ? []
      : this.fields().filter(({ of }) => !of || Number(this.filter()()[of]) > 0),
  );

  readonly find = output();
  readonly clear = output();

  constructor() {
    void drawn().then(() => this.rowsDrawn.set(true));
  }

  /** A number that is entered stays below the field's limit. Phones add a blank to what they suggest. */
  protected submit(): void {
    // a keyboard sends the fields without the button
    if (!this.ready()) return;
    for (const field of this.fields()) {
      const value = this.filter()()[field.name];
      if (field.max) this.change(field, Math.min(field.max, Number(value)));
      else if (typeof value === 'string') this.enter(field, value.trim());
    }
    this.find.emit();
  }

  protected change(field: SearchField<Filter>, value: unknown): void {
    // what is no number can't be searched for either
    this.enter(field, Number(value) || 0);
    for (const other of this.fields()) if (other.of === field.name) this.enter(other, 0);
  }

  protected enter({ name }: SearchField<Filter>, value: string | number): void {
    this.filter().update((filter) => ({ ...filter, [name]: value }));
  }
}
