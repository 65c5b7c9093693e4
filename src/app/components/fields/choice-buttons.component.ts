import { Component, input, output } from '@angular/core';
import { IonRadio, IonRadioGroup } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** One of a few, each a button: one tap chooses, also in gloves. */
@Component({
  selector: 'choice-buttons',
  imports: [IonRadio, IonRadioGroup, TranslatePipe],
  template: `
    <ion-radio-group
      [attr.aria-label]="name()"
      [value]="value()"
      (ionChange)="chosen.emit($event.detail.value)"
    >
      @for (item of items(); track item.value) {
        <ion-radio justify="start" labelPlacement="end" [value]="item.value">
          {{ item.label | translate }}
        </ion-radio>
      }
    </ion-radio-group>
  `,
  styles: `
    :host {
      display: block;
    }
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
    /* the whole button shows the choice */
    ion-radio::part(container) {
      display: none;
    }
    ion-radio::part(label) {
      margin: 0 auto;
      padding: 4px;
      text-align: center;
      white-space: normal;
    }
    ion-radio.radio-checked {
      box-shadow: none;
      background: var(--ion-color-primary);
      color: var(--ion-color-primary-contrast);
    }
  `,
})
export class ChoiceButtonsComponent<Value> {
  readonly name = input.required<string>();
  /** Each with the key of its name. */
  readonly items = input.required<readonly { readonly value: Value; readonly label: string }[]>();
  readonly value = input.required<Value | undefined>();
  readonly chosen = output<Value>();
}
