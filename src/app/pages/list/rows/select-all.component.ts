import { Component, computed, effect, model } from '@angular/core';
import { IonCheckbox, IonItem } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { select, type Selectable } from './selection';

/**
 * The line above a list that ticks all its rows, none while there is nothing to tick:
 *
 *     <select-all [(rows)]="rows" />
 */
@Component({
  selector: 'select-all',
  imports: [IonCheckbox, IonItem, TranslatePipe],
  template: `
    @if (tickable().length) {
      <ion-item lines="full">
        <ion-checkbox
          justify="start"
          labelPlacement="end"
          [checked]="checked()"
          (ionChange)="checkall($event.detail.checked)"
        >
          {{ 'GENERAL.GENERAL.checkall' | translate }}
        </ion-checkbox>
      </ion-item>
    }
  `,
})
export class SelectAllComponent<Row extends Selectable> {
  readonly rows = model.required<readonly Row[]>();
  readonly checked = model(false);

  protected readonly tickable = computed(() => this.rows().filter(({ fixed }) => !fixed));

  constructor() {
    // It never claims "all" when a single row was unticked or the list came anew.
    effect(() => {
      const rows = this.tickable();
      this.checked.set(rows.length > 0 && rows.every(({ selected }) => selected));
    });
  }

  protected checkall(selected: boolean): void {
    select(this.rows, selected);
  }
}
