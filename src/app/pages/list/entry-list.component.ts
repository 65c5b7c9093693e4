import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { businessOutline, layersOutline } from 'ionicons/icons';

import { VirtualForDirective } from '../../components/helpers/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/helpers/virtual-list/virtual-list.component';
import { EntryRowComponent } from './entry-row.component';
import type { RegisterRow } from './rows';

addIcons({ businessOutline, layersOutline });

/** Records of any number. Give it a height. */
@Component({
  selector: 'entry-list',
  imports: [EntryRowComponent, IonIcon, VirtualForDirective, VirtualListComponent],
  template: `
    <virtual-list>
      <ng-container *virtualFor="let row of rows()">
        @if (row.heading) {
          <h2 [class]="row.heading">
            <ion-icon
              [name]="row.heading === 'etage' ? 'layers-outline' : 'business-outline'"
              aria-hidden="true"
            />
            {{ row.title }}
          </h2>
        } @else {
          <entry-row
            [row]="row"
            [selectable]="selectable()"
            [selected]="row.selected"
            [deleting]="deleting()"
            (open)="open.emit(row)"
            (delete)="delete.emit(row)"
            (tick)="tick.emit({ row, selected: $event })"
          />
        }
      </ng-container>
    </virtual-list>
  `,
  styles: `
    :host {
      display: flex;
      min-height: 0;
    }
    virtual-list {
      flex: 1;
    }
    h2 {
      display: flex;
      align-items: center;
      gap: 12px;
      min-height: 48px;
      margin: 0;
      padding: 8px 16px;
      background: color-mix(in srgb, var(--ion-color-dark) 78%, var(--surface));
      color: var(--ion-color-dark-contrast);
      font-size: 1.0625rem;
      font-weight: 600;
    }
    .gebaeude {
      background: var(--ion-color-dark);
    }
  `,
})
export class EntryListComponent {
  readonly rows = input.required<readonly RegisterRow[]>();
  readonly selectable = input(false);
  readonly deleting = input(false);

  readonly open = output<RegisterRow>();
  readonly delete = output<RegisterRow>();
  readonly tick = output<{ row: RegisterRow; selected: boolean }>();
}
