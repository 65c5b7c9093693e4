import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmarkCircle, ellipseOutline } from 'ionicons/icons';

addIcons({ checkmarkCircle, ellipseOutline });

/** Says whether something that an activity wants is confirmed. It moves when its page has stored that. */
@Component({
  selector: 'confirm-switch',
  imports: [IonIcon, TranslatePipe],
  template: `
    <button
      type="button"
      role="switch"
      [class]="confirmed() ? 'gc' : 'rc'"
      [attr.aria-checked]="confirmed()"
      (click)="confirm.emit(!confirmed())"
    >
      <ion-icon [name]="confirmed() ? 'checkmark-circle' : 'ellipse-outline'" />
      {{ (confirmed() ? 'ACTIVITIES.approved' : 'ACTIVITIES.confirm') | translate }}
    </button>
  `,
  styles: `
    button {
      display: flex;
      align-items: center;
      justify-content: center;
      gap: 10px;
      width: 100%;
      min-height: 56px;
      border: 0;
      border-radius: 10px;
      background: var(--status-colour);
      color: var(--status-text);
      font: inherit;
      font-size: 1.125rem;
      font-weight: 700;
    }
    ion-icon {
      font-size: 1.5rem;
    }
  `,
})
export class ConfirmSwitchComponent {
  readonly confirmed = input.required<boolean>();

  /** The user wants the other state. */
  readonly confirm = output<boolean>();
}
