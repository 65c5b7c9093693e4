import { Component, input, output } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { createOutline } from 'ionicons/icons';

addIcons({ createOutline });

/** Who signs, and the signature, for a form with the class `fields`. */
@Component({
  selector: 'signature-field',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @let title = ('SCHLUESSEL.signature' | translate) + ' ' + name();
    <h2>{{ title }}</h2>
    @if (image()) {
      <img [src]="image()" [alt]="title" />
    }
    <ion-button
      fill="outline"
      expand="block"
      [attr.aria-label]="('GENERAL.BUTTONS.sign' | translate) + ': ' + name()"
      (click)="sign.emit()"
    >
      <ion-icon slot="start" name="create-outline" />
      {{ 'GENERAL.BUTTONS.sign' | translate }}
    </ion-button>
  `,
  styles: `
    :host {
      display: block;
    }
    img {
      display: block;
      margin-bottom: 8px;
      width: min(100%, 300px);
      border-radius: 10px;
      background: #ffffff;
    }
  `,
})
export class SignatureFieldComponent {
  readonly name = input.required<string>();
  /** A data URL, empty before somebody has signed. */
  readonly image = input.required<string>();

  readonly sign = output();
}
