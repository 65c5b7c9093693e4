import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { calendarOutline, chevronDown, close } from 'ionicons/icons';

addIcons({ calendarOutline, chevronDown, close });

/** A framed form field whose value comes out of a dialog: nothing is typed into it. */
@Component({
  selector: 'field-button',
  imports: [IonIcon, TranslatePipe],
  template: `
    <button
      type="button"
      class="open"
      [id]="fieldId()"
      [disabled]="disabled()"
      [attr.aria-label]="label() ? label() + ': ' + text() : null"
      (click)="open.emit()"
    >
      <span [class.pale]="pale()">{{ text() }}</span>
      <ion-icon [name]="icon()" aria-hidden="true" />
    </button>
    @if (clearable()) {
      <button
        type="button"
        class="clear"
        [disabled]="disabled()"
        [attr.aria-label]="'GENERAL.BUTTONS.clear' | translate"
        (click)="clear.emit()"
      >
        <ion-icon name="close" aria-hidden="true" />
      </button>
    }
  `,
  styleUrl: './field-button.component.css',
  host: { '[class.disabled]': 'disabled()' },
})
export class FieldButtonComponent {
  readonly text = input.required<string>();
  /** Said by screen readers before the text. */
  readonly label = input('');
  readonly icon = input<'chevron-down' | 'calendar-outline'>('chevron-down');
  readonly fieldId = input('');
  readonly clearable = input(false);
  readonly disabled = input(false);
  /** Draws the text at half strength: nothing is chosen. */
  readonly pale = input(false);

  readonly open = output();
  readonly clear = output();
}
