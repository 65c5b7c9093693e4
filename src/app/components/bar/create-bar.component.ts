import { Component, input, output } from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/**
 * The end of a dialog that makes a record: what is missing, and the button.
 *
 *     <create-bar footer [missing]="missing()" [locked]="locked()" (create)="closeModal()" />
 */
@Component({
  selector: 'create-bar',
  imports: [IonButton, IonToolbar, TranslatePipe],
  template: `
    <ion-toolbar>
      <div class="column">
        @if (locked(); as reason) {
          <p>{{ reason | translate }}</p>
        } @else if (missing()) {
          <p>{{ 'REGISTER.missing' | translate: { names: missing() } }}</p>
        }
        <ion-button expand="block" [disabled]="!!missing()" (click)="create.emit()">
          {{ label() | translate }}
        </ion-button>
      </div>
    </ion-toolbar>
  `,
  styles: `
    p {
      margin-block: 4px;
      text-align: center;
    }
  `,
})
export class CreateBarComponent {
  /** Names of what has to be entered first. */
  readonly missing = input.required<string>();
  /** Key of what the office has to allow first. */
  readonly locked = input('');
  /** Key of what the button says. */
  readonly label = input('GENERAL.BUTTONS.add');

  readonly create = output();
}
