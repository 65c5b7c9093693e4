import { Component, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { scanOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../bar/bar-button.component';
import { Codes } from './codes.service';

addIcons({ scanOutline });

/** Begins to scan a code; its page does that. It stands in a bottom bar. */
@Component({
  selector: 'scan-button',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    <bar-button
      icon="scan-outline"
      [label]="label() | translate"
      [disabled]="codes.scanning()"
      (do)="scan.emit()"
    />
  `,
  styles: ':host { display: contents }',
})
export class ScanButtonComponent {
  protected readonly codes = inject(Codes);

  /** Key of its name. */
  readonly label = input('REGISTER.scan');

  readonly scan = output();
}
