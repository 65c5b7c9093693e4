import { Component, computed, inject, input } from '@angular/core';
import { IonInput, IonTextarea, IonToggle } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { LanguageService } from '../../services/language/language.service';
import type { Id } from '../../services/lists/search';
import { ToolsService } from '../../services/state/tools.service';
import { DateTimePickerComponent } from '../datum/datetimepicker.component';
import { withStored } from '../fields/stored-choice';
import { SelectComponent } from '../select/select.component';
import type { SpezField } from './spez-entry';

/**
 * Numbers get the keypad for telephones: that for decimals has no "/". The iPhone's has neither comma nor
 * minus, its keyboard for long texts has.
 */
const LONG_ON_IOS = ['text', 'zahl', 'currency'];
const NUMBERS = ['zahl', 'currency'];

/**
 * The input for one user-defined field, by its kind. What the user enters stands in the field's
 * `value` at once; a value that the owner changes later shows when it hands over a new record.
 */
@Component({
  selector: 'dynamic-content',
  imports: [
    DateTimePickerComponent,
    IonInput,
    IonTextarea,
    IonToggle,
    SelectComponent,
    TranslatePipe,
  ],
  templateUrl: './spezcontent.component.html',
  styleUrl: './spezcontent.component.css',
})
export class SpezcontentComponent {
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);
  private readonly language = inject(LanguageService);

  readonly spez = input.required<SpezField>();
  /** Dates stay open for changes all the same. */
  readonly istDisable = input(false);

  protected readonly typ = computed(() => {
    const { typ } = this.spez();
    return this.tools.isIOS() && LONG_ON_IOS.includes(typ) ? 'inputtextarea' : typ;
  });

  private readonly offered = computed(() => {
    const { typ, auswahl } = this.spez();
    switch (typ) {
      case 'janein':
        this.language.selected();
        return [
          { id: '1', name: this.translate.instant('GENERAL.BUTTONS.yes') },
          { id: '0', name: this.translate.instant('GENERAL.BUTTONS.no') },
        ];
      case 'user':
        return this.tools.users().map(({ id, name }) => ({ id: String(id), name }));
      default:
        return Array.from(new Set((auswahl ?? '').split(';')), (name) => ({ id: name, name }));
    }
  });
  /** The server may have dropped a choice that the element still has. */
  protected readonly choices = withStored(
    this.offered,
    () => this.held(),
    (id, unknown) => ({ id: `${id}`, name: this.spez().typ === 'user' ? unknown : `${id}` }),
  );

  /** What is chosen; empty for nothing. */
  protected held(): string {
    const { typ, value } = this.spez();
    return typ === 'user' && value === '0' ? '' : String(value || '');
  }

  /** "OK" without another choice is no entry: a field that never had a value keeps none. */
  protected take(id: Id): void {
    const chosen = String(id || '');
    if (chosen !== this.held()) this.spez().value = chosen;
  }

  /** The return key closes the keyboard: a number in a box for long texts has no second line. */
  protected endNumber(event: Event): void {
    if (!NUMBERS.includes(this.spez().typ)) return;
    event.preventDefault();
    (event.target as HTMLElement).blur();
  }
}
