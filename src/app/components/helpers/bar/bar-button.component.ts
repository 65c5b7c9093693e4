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
    :host {
      flex: 1 1 auto;
      min-width: 0;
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
      padding: 4px 2px;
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
      overflow: hidden;
      max-width: 100%;
      font-size: min(0.8125rem, max(13px, 3.4vw));
      font-weight: 600;
      text-overflow: ellipsis;
      white-space: nowrap;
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
