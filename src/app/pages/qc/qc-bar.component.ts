import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { clipboardOutline, hammerOutline, warningOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { QcRecords } from './qc-records';

addIcons({ clipboardOutline, hammerOutline, warningOutline });

/** The ways to what was found at the element in hand. */
@Component({
  selector: 'qc-bar',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    @if (records.mangelmodulaktiv()) {
      <bar-button
        icon="warning-outline"
        state="rc"
        [label]="'REGISTER.defects' | translate"
        [count]="records.mangelCount()"
        (do)="records.mglListe()"
      />
    }
    @if (records.sto()) {
      <bar-button
        icon="hammer-outline"
        state="rc"
        [label]="'REGISTER.faults' | translate"
        [count]="records.itemSto()"
        (do)="records.stoCreate()"
      />
    }
    @if (records.mnmodulaktiv()) {
      <bar-button
        icon="clipboard-outline"
        state="gc"
        [label]="'MN.measures' | translate"
        [count]="records.itemMn()"
        (do)="records.mnCreate()"
      />
    }
    <ng-content />
  `,
  styles: ':host { display: flex }',
})
export class QcBarComponent {
  protected readonly records = inject(QcRecords);
}
