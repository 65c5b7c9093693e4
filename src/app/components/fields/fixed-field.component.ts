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
      display: flex;
      flex-wrap: wrap;
      gap: 0 12px;
      padding-top: 12px;
      font-size: 1.0625rem;
      overflow-wrap: anywhere;
    }
    span {
      flex: 1 9em;
      color: var(--text-2);
      hyphens: auto;
      /* a long name has a line of its own */
      overflow-wrap: break-word;
    }
    strong {
      flex: 2 11em;
      font-weight: 600;
      hyphens: auto;
    }
  `,
})
export class FixedFieldComponent {
  readonly name = input.required<string>();
  readonly value = input<string | number | null>('');
}
