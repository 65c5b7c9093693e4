import { Component, computed, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { type Run, runCounts } from '../../services/inventories/run';

/** How far a count with the reader is. Two of its numbers open what they count. */
@Component({
  selector: 'run-counts',
  imports: [TranslatePipe],
  template: `
    @let counts = numbers();
    <div>
      <span>{{ 'EQUIPMENT.equipments' | translate }}</span>
      <b>{{ counts.all }}</b>
    </div>
    <div>
      <span>{{ 'INVENTORY.found' | translate }}</span>
      <b>{{ counts.found }}</b>
    </div>
    <div>
      <span>{{ 'INVENTORY.notfound' | translate }}</span>
      <b>{{ counts.notfound }}</b>
    </div>
    <button type="button" (click)="unassigned.emit()">
      <span>{{ 'INVENTORY.unassigned' | translate }}</span>
      <b>{{ counts.unassigned }}</b>
    </button>
    <button type="button" [disabled]="!listing()" (click)="outliers.emit()">
      <span>{{ 'INVENTORY.outliers' | translate }}</span>
      <b>{{ counts.outliers }}</b>
    </button>
    @if (run().lasteq; as name) {
      <p aria-live="polite">{{ name }}</p>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(6, 1fr);
      flex: none;
      gap: 8px;
      padding: 8px 16px;
      border-bottom: 1px solid var(--ion-border-color);
      text-align: center;
    }
    div,
    button {
      display: grid;
      grid-column: span 2;
      align-content: end;
      min-width: 0;
      font-variant-numeric: tabular-nums;
    }
    button {
      grid-column: span 3;
      min-height: var(--touch);
      border: 1px solid var(--ion-border-color);
      border-radius: 10px;
      padding: 4px;
      background: var(--surface);
      color: inherit;
      font: inherit;
    }
    button:disabled {
      opacity: 0.6;
    }
    span {
      font-size: min(0.875rem, max(12px, 3.4vw));
      font-weight: 600;
      hyphens: auto;
      overflow-wrap: anywhere;
    }
    span::first-letter {
      text-transform: uppercase;
    }
    b {
      font-size: 1.5rem;
      line-height: 1.2;
    }
    p {
      grid-column: 1 / -1;
      overflow: hidden;
      margin: 0;
      font-size: 1.0625rem;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
    @media (min-width: 600px) {
      :host {
        grid-template-columns: repeat(5, 1fr);
      }
      div,
      button {
        grid-column: auto;
      }
    }
  `,
})
export class RunCountsComponent {
  readonly run = input.required<Run>();
  /** The outliers can be listed. */
  readonly listing = input(false);

  readonly unassigned = output();
  readonly outliers = output();

  protected readonly numbers = computed(() => runCounts(this.run()));
}
