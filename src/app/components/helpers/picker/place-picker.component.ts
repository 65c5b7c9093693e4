import { Component, computed, inject, input, model, resource } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DbService } from '../../../services/db/db.service';
import { getGebaeude, getRaume } from '../../../services/places/groups';
import { SelectComponent } from '../select/select.component';
import type { Id } from '../such-liste/rows';
import { choose, type Place, PLACE_LEVELS, type PlaceLevel } from './place';

/** Keys of each level's name, of its dialog's title and of what asks for a choice. */
const TEXTS: Record<PlaceLevel, readonly [name: string, title: string, ask: string]> = {
  objekt_id: ['GENERAL.FM.object', 'GENERAL.FM.objects', 'GENERAL.FM.selectobject'],
  geb_id: ['GENERAL.FM.building', 'GENERAL.FM.buildings', 'GENERAL.FM.selectbuilding'],
  etage_id: ['GENERAL.FM.floor', 'GENERAL.FM.floors', 'GENERAL.FM.selectfloor'],
  raum_id: ['GENERAL.FM.room', 'GENERAL.FM.rooms', 'GENERAL.FM.selectroom'],
};

interface Choice {
  readonly id: number;
  readonly name: string;
}

/**
 * Object, building, floor and room, each offered once the one above is chosen, for a form with the
 * class `fields`. What is set by code opens with its lists and its choices.
 */
@Component({
  selector: 'place-picker',
  imports: [SelectComponent, TranslatePipe],
  template: `
    @for (level of offered(); track level) {
      <h2>{{ TEXTS[level][0] | translate }}</h2>
      <single-select
        textfeld="name"
        [items]="choices()[level]"
        [scopevariable]="place()[level]"
        [headerText]="TEXTS[level][1] | translate"
        [defaultText]="none(level) | translate"
        [istdisable]="disabled()"
        (do)="take(level, $event)"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class PlacePickerComponent {
  private readonly db = inject(DbService);
  protected readonly TEXTS = TEXTS;

  readonly place = model.required<Place>();
  readonly levels = input<readonly PlaceLevel[]>(PLACE_LEVELS);
  readonly objekte = input<readonly { id: number; kurzname: string }[]>([]);
  /** The levels that need a choice ask for it; the others say with this key that there is none. */
  readonly required = input<readonly PlaceLevel[]>(['objekt_id']);
  readonly nowhere = input('GENERAL.GENERAL.unassigned');
  readonly disabled = input(false);

  private readonly gebaeude = resource({
    params: () => this.place().objekt_id || undefined,
    loader: ({ params }) => getGebaeude(this.db, params),
  });
  private readonly etagen = resource({
    params: () => this.place().geb_id || undefined,
    loader: ({ params }) => getRaume(this.db, params),
  });

  protected readonly choices = computed<Record<PlaceLevel, readonly Choice[]>>(() => {
    const floors = this.etagen.hasValue() ? this.etagen.value() : [];
    const buildings = this.gebaeude.hasValue() ? this.gebaeude.value() : [];
    return {
      objekt_id: this.objekte().map(({ id, kurzname }) => ({ id, name: kurzname })),
      geb_id: buildings.map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
      etage_id: floors.map(({ id, text }) => ({ id, name: text })),
      raum_id: floors.find(({ id }) => id === this.place().etage_id)?.besch ?? [],
    };
  });

  protected readonly offered = computed(() =>
    this.levels().filter((level) => {
      const above = PLACE_LEVELS[PLACE_LEVELS.indexOf(level) - 1];
      return !above || this.place()[above] > 0;
    }),
  );

  /** After a building or floor was made. */
  reload(): void {
    this.gebaeude.reload();
    this.etagen.reload();
  }

  protected none(level: PlaceLevel): string {
    return this.required().includes(level) ? TEXTS[level][2] : this.nowhere();
  }

  protected take(level: PlaceLevel, id: Id): void {
    if (id !== this.place()[level]) this.place.update((place) => choose(place, level, Number(id)));
  }
}
