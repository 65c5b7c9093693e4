import { Component, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, search } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { ScanButtonComponent } from '../../components/code/scan-button.component';

addIcons({ addCircleOutline, search });

/** The ways to a record that isn't in the list of a register, as buttons of its bar. */
@Component({
  selector: 'register-bar',
  imports: [BarButtonComponent, ScanButtonComponent, TranslatePipe],
  template: `
    <bar-button
      icon="add-circle-outline"
      [label]="'GENERAL.BUTTONS.add' | translate"
      (do)="add.emit()"
    />
    <bar-button icon="search" [label]="'GENERAL.BUTTONS.search' | translate" (do)="find.emit()" />
    <scan-button (scan)="scan.emit()" />
  `,
  styles: ':host { display: contents }',
})
export class RegisterBarComponent {
  readonly add = output();
  readonly find = output();
  readonly scan = output();
}
