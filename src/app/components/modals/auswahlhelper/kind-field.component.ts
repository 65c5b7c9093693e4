import { Component, input, output } from '@angular/core';
import { IonRadio, IonRadioGroup } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import type { ElementKind } from './kinds';

/** What something new is on: an object, a room and so on, for a form with the class `fields`. */
@Component({
  selector: 'kind-field',
  imports: [IonRadio, IonRadioGroup, TranslatePipe],
  template: `
    <h2>{{ 'GENERAL.GENERAL.type' | translate }}</h2>
    <ion-radio-group
      [attr.aria-label]="'GENERAL.GENERAL.type' | translate"
      [value]="value()"
      (ionChange)="chosen.emit($event.detail.value)"
    >
      @for (each of kinds(); track each.typ) {
        <ion-radio justify="start" labelPlacement="end" [value]="each">
          {{ each.label | translate }}
        </ion-radio>
      }
    </ion-radio-group>
  `,
  styles: `
    :host {
      display: block;
    }
    /* One tap chooses, also in gloves: each is a button, and its circle isn't needed. */
    ion-radio-group {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(7rem, 1fr));
      gap: 8px;
    }
    /* Four stand two by two on a phone. */
    ion-radio-group:has(ion-radio:nth-of-type(4):last-of-type) {
      grid-template-columns: repeat(auto-fit, minmax(9rem, 1fr));
    }
    ion-radio {
      display: flex;
      min-height: 56px;
      border-radius: 10px;
      box-shadow: inset 0 0 0 1px var(--text-2);
      background: var(--surface);
      font-size: 1.0625rem;
    }
    ion-radio::part(container) {
      display: none;
    }
    ion-radio::part(label) {
      margin: 0 auto;
    }
    ion-radio.radio-checked {
      box-shadow: none;
      background: var(--ion-color-primary);
      color: var(--ion-color-primary-contrast);
    }
  `,
})
export class KindFieldComponent {
  readonly kinds = input.required<readonly ElementKind[]>();
  readonly value = input.required<ElementKind | undefined>();
  readonly chosen = output<ElementKind>();
}
