import { Component, input } from '@angular/core';

/** What a form only shows: its name, and beside it the value. */
@Component({
  selector: 'fixed-field',
  template: `
    <span>{{ name() }}</span>
    <strong>{{ value() || '–' }}</strong>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(8em, 1fr) 2fr;
      gap: 12px;
      padding-top: 12px;
      font-size: 1.0625rem;
      overflow-wrap: anywhere;
    }
    span {
      color: var(--text-2);
      hyphens: auto;
    }
    strong {
      font-weight: 600;
    }
  `,
})
export class FixedFieldComponent {
  readonly name = input.required<string>();
  readonly value = input<string | number | null>('');
}
