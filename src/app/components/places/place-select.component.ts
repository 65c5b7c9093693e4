import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { findIn, type Group, type ListedPlace } from '../../services/places/groups';
import { ToolsService } from '../../services/state/tools.service';
import { AuswahlfeldhelperComponent } from '../select/auswahlfeldhelper.component';

const TEXTS = {
  raum: {
    label: 'GENERAL.FM.room',
    select: 'GENERAL.FM.selectroom',
    none: 'GENERAL.FM.noroom',
  },
  anlage: {
    label: 'ANLAGEN.unit',
    select: 'ANLAGEN.selectunit',
    none: 'ANLAGEN.noinfo',
  },
};

/**
 * A room by its floor or an installation by its category, for a form with the class `fields`. Only
 * administrators choose here, unless `everybody` may: others have to be at the place, and scan its code.
 */
@Component({
  selector: 'place-select',
  imports: [AuswahlfeldhelperComponent, TranslatePipe],
  template: `
    <h2>{{ texts().label | translate }}</h2>
    <tarvo-select
      [farbe]="farbe()"
      [headerText]="texts().select | translate"
      [items]="groups() ?? []"
      [groupSelect]="true"
      [itemText]="place() ?? (hint() | translate)"
      [scopevariable]="value()"
      [istdisable]="!groups() || !(isAdmin() || everybody())"
      (do)="chosen.emit(+$event)"
    />
  `,
  styles: ':host { display: block }',
})
export class PlaceSelectComponent {
  protected readonly isAdmin = inject(ToolsService).isAdmin;

  readonly typ = input.required<'raum' | 'anlage'>();
  /** Nothing until they are read. */
  readonly groups = input.required<readonly Group<ListedPlace>[] | undefined>();
  readonly value = input.required<number>();
  readonly farbe = input('dark');
  readonly everybody = input(false);

  /** The id of another one; 0 when the field was emptied. */
  readonly chosen = output<number>();

  protected readonly texts = computed(() => TEXTS[this.typ()]);
  protected readonly place = computed(() => {
    const place = findIn(this.groups() ?? [], this.value())?.item;
    return place && (place.text || '–');
  });
  protected readonly hint = computed(() => {
    const { none, select } = this.texts();
    if (this.groups() && this.value()) return 'GENERAL.GENERAL.nothere';
    return this.groups()?.length === 0 ? none : select;
  });
}
