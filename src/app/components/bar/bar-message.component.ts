import { Component, input } from '@angular/core';

/** What a bottom bar says above its buttons for a moment, once something has gone well. */
@Component({
  selector: 'bar-message',
  template: `
    @if (text()) {
      <p role="status">{{ text() }}</p>
    }
  `,
  styles: `
    :host {
      display: block;
      /* The bar is dark in both schemes. */
      background: var(--bar);
    }
    p {
      margin: 0;
      padding: 4px 8px;
      color: #66d08a;
      font-size: 1.0625rem;
      font-weight: 600;
      text-align: center;
    }
  `,
})
export class BarMessageComponent {
  readonly text = input.required<string>();
}
