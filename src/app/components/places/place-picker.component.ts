import { Component, computed, inject, input, model, output, resource } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import type { Choice } from '../../services/lists/search';
import { findIn, getElsewhere, getGebaeude, getRaume, inUse } from '../../services/places/groups';
import { ObjectCache } from '../../services/places/objects';
import {
  choose,
  type Place,
  PLACE_LEVELS,
  PLACE_TEXTS,
  type PlaceLevel,
  withHeld,
} from '../../services/places/place';
import { ChoiceFieldComponent } from '../fields/choice-field.component';
import { FixedFieldComponent } from '../fields/fixed-field.component';
import { PlaceSelectComponent } from './place-select.component';

/** Stands for the floor of a room that the device doesn't know. */
const UNKNOWN = -1;

/**
 * Object, building, floor and room, each offered once the one above is chosen, for a form with the
 * class `fields`. What is set by code is shown with its lists.
 */
@Component({
  selector: 'place-picker',
  imports: [ChoiceFieldComponent, FixedFieldComponent, PlaceSelectComponent, TranslatePipe],
  template: `
    @if (where()) {
      <p>{{ where() }}</p>
    }
    @for (level of offered(); track level) {
      @if (level === 'raum_id' && byFloor()) {
        @if (fixed()) {
          <fixed-field [name]="TEXTS[level][0] | translate" [value]="room()" />
        } @else {
          <place-select
            typ="raum"
            [everybody]="true"
            [groups]="isRead() ? floors() : undefined"
            [value]="place().raum_id"
            (chosen)="takeRoom($event)"
          />
        }
      } @else {
        <choice-field
          [name]="TEXTS[level][0] | translate"
          [title]="TEXTS[level][1] | translate"
          [items]="choices()[level]"
          [value]="held()[level]"
          [none]="(required().includes(level) ? TEXTS[level][2] : nowhere()) | translate"
          [make]="makes() && TEXTS[level][3] ? (TEXTS[level][3] | translate) : ''"
          [fixed]="fixed()"
          (chosen)="take(level, +$event)"
          (missing)="make.emit(level)"
        />
      }
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    p {
      margin: 12px 0 0;
      color: var(--text-2);
      font-size: 1.0625rem;
    }
  `,
})
export class PlacePickerComponent {
  private readonly db = inject(DbService);
  private readonly objects = inject(ObjectCache);
  private readonly translate = inject(TranslateService);
  protected readonly TEXTS = PLACE_TEXTS;

  readonly place = model.required<Place>();
  readonly levels = input<readonly PlaceLevel[]>(PLACE_LEVELS);
  readonly objekte = input.required<readonly { id: number; kurzname: string }[]>();
  /** The levels that need a choice ask for it; the others say with this key that there is none. */
  readonly required = input<readonly PlaceLevel[]>(['objekt_id']);
  readonly nowhere = input('GENERAL.GENERAL.unassigned');
  /** The place is only shown. */
  readonly fixed = input(false);
  /** Levels that the owner has chosen: their names stand above the others. */
  readonly given = input<readonly PlaceLevel[]>([]);
  /** Floors and rooms that are missing can be made. */
  readonly makes = input(false);
  /** Leaves out floors that are out of use, but for the chosen one. */
  readonly usedFloors = input(false);

  /** One is missing: the owner makes it and chooses it. */
  readonly make = output<PlaceLevel>();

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
  /** The floor or room where a record is, though it lies in another building. */
  private readonly elsewhere = resource({
    params: () => {
      const { etage_id, raum_id } = this.place();
      const floors = this.etagen.value();
      if (this.etagen.isLoading()) return undefined;
      const id = raum_id || etage_id;
      const isHere = floors.some((each) => each.id === id) || findIn(floors, id);
      return isHere ? undefined : id || undefined;
    },
    loader: ({ params }) =>
      getElsewhere(this.db, params, { geb_id: this.place().geb_id, missing: this.missing() }),
    defaultValue: [],
  });
  protected readonly isRead = computed(
    () => !this.etagen.isLoading() && !this.elsewhere.isLoading(),
  );
  protected readonly floors = computed(() => {
    const { etage_id, raum_id } = this.place();
    const offered = this.etagen
      .value()
      .filter(({ id, archived }) => !(this.usedFloors() && archived) || id === etage_id);
    return inUse([...offered, ...this.elsewhere.value()], raum_id);
  });
  /** Without a level for floors, rooms are offered by their floors, and bring them. */
  protected readonly byFloor = computed(() => !this.levels().includes('etage_id'));
  protected readonly room = computed(() => {
    const { raum_id } = this.place();
    const room = findIn(this.floors(), raum_id)?.item;
    if (room || !raum_id) return room?.text ?? '';
    return this.isRead() ? this.missing() : '…';
  });

  /** The place with a floor wherever it has a room: without one the room would be none. */
  protected readonly held = computed<Place>(() => {
    const place = this.place();
    const { etage_id, raum_id } = place;
    if (etage_id || !raum_id) return place;
    // floors are stored as rooms
    const isFloor = this.floors().some(({ id }) => id === raum_id);
    return isFloor ? { ...place, etage_id: raum_id, raum_id: 0 } : { ...place, etage_id: UNKNOWN };
  });

  /** The object where a record is, though the user can't choose it. */
  private readonly leftOut = computed(() => {
    const { objekt_id } = this.place();
    if (this.objekte().some(({ id }) => id === objekt_id)) return [];
    return this.objects.getObjekteRechte().filter(({ id }) => id === objekt_id);
  });

  protected readonly choices = computed<Record<PlaceLevel, readonly Choice[]>>(() => {
    const floors = this.floors();
    const floor = floors.find(({ id }) => id === this.place().etage_id);
    return {
      objekt_id: this.withHeld(
        'objekt_id',
        [...this.objekte(), ...this.leftOut()].map(({ id, kurzname }) => ({ id, name: kurzname })),
      ),
      geb_id: this.withHeld(
        'geb_id',
        this.gebaeude.value().map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
      ),
      etage_id: this.withHeld(
        'etage_id',
        floors.map(({ id, text }) => ({ id, name: text })),
      ),
      // without a floor all of the building, or one that is there would be made again
      raum_id: this.withHeld(
        'raum_id',
        floor
          ? floor.besch
          : floors.flatMap(({ text, besch }) =>
              besch.map(({ id, name }) => ({ id, name, detail: text })),
            ),
      ),
    };
  });

  protected readonly offered = computed(() => {
    const held = this.held();
    return this.levels().filter((level) => {
      // a room can be chosen or made together with its floor
      const together = this.byFloor() || this.makes();
      const highest = together && level === 'raum_id' ? 'etage_id' : level;
      const above = PLACE_LEVELS[PLACE_LEVELS.indexOf(highest) - 1];
      // what is in no building can be in a room
      return !above || held[above] || (held.objekt_id && held[level]);
    });
  });
  protected readonly where = computed(() =>
    this.given()
      .map((level) => this.choices()[level].find(({ id }) => id === this.place()[level])?.name)
      .filter(Boolean)
      .join(' › '),
  );

  private withHeld(level: PlaceLevel, known: readonly Choice[]): readonly Choice[] {
    const isRead = {
      objekt_id: true,
      geb_id: !this.gebaeude.isLoading(),
      etage_id: this.isRead(),
      raum_id: this.isRead(),
    };
    return withHeld(known, this.held()[level], isRead[level] ? this.missing() : '…');
  }

  private missing(): string {
    return this.translate.instant('GENERAL.GENERAL.nothere');
  }

  /** After a building or floor was made. */
  reload(): void {
    this.gebaeude.reload();
    this.etagen.reload();
  }

  protected takeRoom(raum_id: number): void {
    const etage_id = findIn(this.floors(), raum_id)?.group.id ?? 0;
    this.place.update((place) => ({ ...place, etage_id, raum_id }));
  }

  protected take(level: PlaceLevel, id: number): void {
    if (level === 'raum_id' && id) this.takeRoom(id);
    else this.place.update((place) => choose(place, level, id));
  }
}
