import {
  computed,
  Directive,
  effect,
  ElementRef,
  inject,
  input,
  model,
  signal,
} from '@angular/core';

import {
  enteredNumber,
  type FieldNumber,
  type NumberKind,
  showNumber,
} from '../../services/formats/numbers';
import { LanguageService } from '../../services/language/language.service';

/**
 * Makes an `ion-input` a field for a number, which it shows and reads in the language of the screen:
 *
 *     <ion-input numberField="decimal" [(number)]="area" />
 *
 * `NumbersService.settle` settles what is no number before the form is stored.
 */
@Directive({
  selector: 'ion-input[numberField]',
  host: {
    '(ionInput)': 'enter($any($event).detail.value)',
    '(focusin)': 'replace($any($event).target)',
    '(mousedown)': 'tap()',
    '(mouseup)': 'keepSelected($event)',
  },
})
export class NumberFieldDirective {
  private readonly language = inject(LanguageService);

  readonly numberField = input.required<NumberKind>();
  readonly number = model.required<FieldNumber>();

  /** "12," on the way to "12,5" stays while the field holds what it means. */
  private readonly typed = signal<{ text: string; number: FieldNumber }>({ text: '', number: '' });
  private readonly text = computed(() => {
    const { text, number } = this.typed();
    const held = this.number();
    return number === held ? text : showNumber(held, this.language.selected());
  });

  /** From the focus on until the next tap, which places the cursor. */
  private replacing = false;

  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLIonInputElement>>(ElementRef);
    effect(() => (nativeElement.value = this.text()));
  }

  /** The first digit takes the place of a preset "1", not its end: few see that behind a glove. */
  protected replace(field: HTMLInputElement): void {
    if (this.numberField() !== 'whole') return;
    field.select();
    this.replacing = true;
  }

  protected tap(): void {
    this.replacing = false;
  }

  /** WebKit would place the cursor as the tap ends that has brought the focus. */
  protected keepSelected(end: Event): void {
    if (this.replacing) end.preventDefault();
  }

  protected enter(value: string | null | undefined): void {
    const text = value ?? '';
    const number = enteredNumber(text, this.numberField(), this.language.selected());
    this.typed.set({ text, number });
    this.number.set(number);
  }
}
