import { Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronBack, chevronForward } from 'ionicons/icons';

import type { TrafficLight } from '../../../services/evaluation/counts/traffic-light';

addIcons({ chevronBack, chevronForward });

/** A bar with one of several things, in its colour, and the ways to its neighbours. */
@Component({
  selector: 'step-bar',
  imports: [IonIcon, TranslatePipe],
  template: `
    @let i = index();
    <button
      type="button"
      [class.gone]="i <= 0"
      [attr.aria-label]="('GENERAL.BUTTONS.back' | translate) + ': ' + (items()[i - 1]?.name ?? '')"
      (click)="go.emit(items()[i - 1])"
    >
      <ion-icon name="chevron-back" />
    </button>
    <span class="marker" [class]="state()"></span>
    <strong>{{ items()[i]?.name }}</strong>
    @if (items().length > 1) {
      <small>{{ i + 1 }}/{{ items().length }}</small>
    }
    <button
      type="button"
      [class.gone]="i >= items().length - 1"
      [attr.aria-label]="('GENERAL.BUTTONS.next' | translate) + ': ' + (items()[i + 1]?.name ?? '')"
      (click)="go.emit(items()[i + 1])"
    >
      <ion-icon name="chevron-forward" />
    </button>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 8px;
      min-height: 48px;
      border-bottom: 1px solid var(--ion-border-color);
      background: var(--surface);
    }
    strong {
      flex: 1;
      min-width: 0;
      font-size: 1.0625rem;
      font-weight: 600;
      overflow-wrap: anywhere;
      hyphens: auto;
    }
    small {
      color: var(--text-2);
      font-size: 0.9375rem;
    }
    button {
      display: grid;
      flex: none;
      place-items: center;
      width: 56px;
      min-height: 48px;
      border: 0;
      background: none;
      color: inherit;
      font-size: 1.75rem;
    }
    .gone {
      visibility: hidden;
    }
  `,
})
export class StepBarComponent<Item extends { readonly name: string }> {
  readonly items = input.required<readonly Item[]>();
  readonly current = input.required<Item | undefined>();
  readonly state = input<TrafficLight | ''>('');
  readonly go = output<Item>();

  protected readonly index = computed(() => this.items().indexOf(this.current()!));
}
