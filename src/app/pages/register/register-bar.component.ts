import { Component, inject, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, scanOutline, search } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { Codes } from '../../services/codes/codes.service';

addIcons({ addCircleOutline, scanOutline, search });

/** The ways to a record that isn't in the list of a register, as buttons of its bar. */
@Component({
  selector: 'register-bar',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    <bar-button
      icon="add-circle-outline"
      [label]="'GENERAL.BUTTONS.add' | translate"
      (do)="add.emit()"
    />
    <bar-button icon="search" [label]="'GENERAL.BUTTONS.search' | translate" (do)="find.emit()" />
    <bar-button
      icon="scan-outline"
      [label]="'REGISTER.scan' | translate"
      [disabled]="codes.scanning()"
      (do)="scan.emit()"
    />
  `,
  styles: ':host { display: contents }',
})
export class RegisterBarComponent {
  protected readonly codes = inject(Codes);

  readonly add = output();
  readonly find = output();
  readonly scan = output();
}
