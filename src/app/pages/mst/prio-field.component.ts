import { Component, computed, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { withStored } from '../../components/fields/stored-choice';
import type { Prio } from './priorities';

/** The priorities as boxes in their colours, for a form with the class `fields`. */
@Component({
  selector: 'prio-field',
  imports: [TranslatePipe],
  template: `
    <h2>
      {{ 'GENERAL.GENERAL.priority' | translate }}
      @if (name()) {
        <small>{{ name() }}</small>
      }
    </h2>
    <div role="group" [attr.aria-label]="'GENERAL.GENERAL.priority' | translate">
      @for (each of prios(); track each.id) {
        <button
          type="button"
          [attr.aria-pressed]="each.id === value()"
          [attr.aria-label]="each.name"
          [style.background-color]="each.color"
          (click)="chosen.emit(each.id)"
        >
          <span>{{ each.id === value() ? '✓' : '' }}</span>
        </button>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
    small {
      font-weight: 400;
    }
    div {
      display: flex;
      flex-wrap: wrap;
      gap: 12px;
    }
    button {
      width: 56px;
      height: 56px;
      border: 2px solid var(--text-2);
      border-radius: 8px;
    }
    button[aria-pressed='true'] {
      border: 4px solid var(--ion-text-color);
    }
    /* Whatever colour the account has chosen, the tick can be seen on it. */
    span {
      display: block;
      width: 32px;
      margin: auto;
      border-radius: 50%;
      color: #000;
      font: 700 1.25rem/32px sans-serif;
    }
    [aria-pressed='true'] span {
      background: #fff;
    }
  `,
})
export class PrioFieldComponent {
  readonly prio = input.required<readonly Pick<Prio, 'id' | 'name' | 'color'>[]>();
  readonly value = input.required<number>();
  readonly chosen = output<number>();

  protected readonly prios = withStored(this.prio, this.value, (id, name) => ({
    id: Number(id),
    name,
    color: '',
  }));
  /** Colours alone don't tell everybody. */
  protected readonly name = computed(
    () => this.prios().find(({ id }) => id === this.value())?.name,
  );
}
