import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { clipboardOutline, hammerOutline, warningOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { ShownDefects } from '../evaluation/shown-defects';
import { ShownMeasures } from '../evaluation/shown-measures';
import { QcFaults } from './qc-faults';

addIcons({ clipboardOutline, hammerOutline, warningOutline });

/** The ways to what was found at the element in hand. */
@Component({
  selector: 'qc-bar',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    @if (defects.mangelmodulaktiv()) {
      <bar-button
        icon="warning-outline"
        state="rc"
        [label]="'REGISTER.defects' | translate"
        [count]="defects.mangelCount()"
        (do)="defects.mglListe()"
      />
    }
    @if (faults.sto()) {
      <bar-button
        icon="hammer-outline"
        state="rc"
        [label]="'REGISTER.faults' | translate"
        [count]="faults.itemSto()"
        (do)="faults.stoCreate()"
      />
    }
    @if (measures.mnmodulaktiv()) {
      <bar-button
        icon="clipboard-outline"
        state="gc"
        [label]="'MN.measures' | translate"
        [count]="measures.itemMn()"
        (do)="measures.mnCreate()"
      />
    }
    <ng-content />
  `,
  styles: ':host { display: flex; flex-wrap: wrap }',
})
export class QcBarComponent {
  protected readonly defects = inject(ShownDefects);
  protected readonly faults = inject(QcFaults);
  protected readonly measures = inject(ShownMeasures);
}
