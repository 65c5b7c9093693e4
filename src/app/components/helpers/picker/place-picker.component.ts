import { Component, computed, inject, input, model, resource } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DbService } from '../../../services/db/db.service';
import { getGebaeude, getRaume } from '../../../services/places/groups';
import { type Choice, ChoiceFieldComponent } from './choice-field.component';
import { choose, type Place, PLACE_LEVELS, PLACE_TEXTS, type PlaceLevel } from './place';

/**
 * Object, building, floor and room, each offered once the one above is chosen, for a form with the
 * class `fields`. What is set by code is shown with its lists.
 */
@Component({
  selector: 'place-picker',
  imports: [ChoiceFieldComponent, TranslatePipe],
  template: `
    @for (level of offered(); track level) {
      <choice-field
        [name]="TEXTS[level][0] | translate"
        [title]="TEXTS[level][1] | translate"
        [items]="choices()[level]"
        [value]="place()[level]"
        [none]="(required().includes(level) ? TEXTS[level][2] : nowhere()) | translate"
        [fixed]="fixed()"
        (chosen)="take(level, +$event)"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class PlacePickerComponent {
  private readonly db = inject(DbService);
  protected readonly TEXTS = PLACE_TEXTS;

  readonly place = model.required<Place>();
  readonly levels = input<readonly PlaceLevel[]>(PLACE_LEVELS);
  readonly objekte = input.required<readonly { id: number; kurzname: string }[]>();
  /** The levels that need a choice ask for it; the others say with this key that there is none. */
  readonly required = input<readonly PlaceLevel[]>(['objekt_id']);
  readonly nowhere = input('GENERAL.GENERAL.unassigned');
  /** The place is only shown. */
  readonly fixed = input(false);

  private readonly gebaeude = resource({
    params: () => this.place().objekt_id || undefined,
    loader: ({ params }) => getGebaeude(this.db, params),
    defaultValue: [],
  });
  private readonly etagen = resource({
    params: () => this.place().geb_id || undefined,
    loader: ({ params }) => getRaume(this.db, params),
    defaultValue: [],
  });

  protected readonly choices = computed<Record<PlaceLevel, readonly Choice[]>>(() => {
    const floors = this.etagen.value();
    return {
      objekt_id: this.objekte().map(({ id, kurzname }) => ({ id, name: kurzname })),
      geb_id: this.gebaeude.value().map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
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

  protected take(level: PlaceLevel, id: number): void {
    this.place.update((place) => choose(place, level, id));
  }
}
