import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';

/** A button in a bottom bar: a symbol with its name below and, above 0, a number. */
@Component({
  selector: 'bar-button',
  imports: [IonIcon],
  template: `
    <button type="button" [disabled]="disabled()" (click)="do.emit()">
      <span class="symbol">
        <ion-icon [name]="icon()" aria-hidden="true" />
        @if (count()) {
          <span class="count" [class]="state()">{{ count() }}</span>
        }
      </span>
      <span class="name">{{ label() }}</span>
    </button>
  `,
  styles: `
    /* Never narrower than its longest word. */
    :host {
      flex: 1 1 min-content;
      min-width: min-content;
    }
    button {
      display: grid;
      align-content: center;
      justify-items: center;
      gap: 2px;
      width: 100%;
      min-height: 56px;
      border: 0;
      border-radius: 10px;
      padding: 4px 1px;
      background: none;
      color: inherit;
      font: inherit;
    }
    button:disabled {
      opacity: 0.4;
    }
    .symbol {
      position: relative;
      font-size: 1.625rem;
      line-height: 1;
    }
    .count {
      position: absolute;
      inset: -4px auto auto 60%;
      min-width: 22px;
      border-radius: 11px;
      padding: 0 6px;
      background: var(--status-colour, #ffffff);
      color: var(--status-text, #0c1418);
      font-size: 0.875rem;
      font-weight: 700;
      line-height: 22px;
    }
    .name {
      display: block;
      font-size: min(0.8125rem, max(12px, 3.3vw));
      font-weight: 600;
      line-height: 1.15;
      text-align: center;
      hyphens: manual;
    }
    .name::first-letter {
      text-transform: uppercase;
    }
  `,
})
export class BarButtonComponent {
  readonly icon = input.required<string>();
  readonly label = input.required<string>();
  readonly disabled = input(false);
  readonly count = input(0);
  /** Traffic-light class that the number takes its colour from. */
  readonly state = input<'rc' | 'yc' | 'gc' | ''>('');

  readonly do = output();
}
