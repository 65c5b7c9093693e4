import { computed, inject, linkedSignal, resource, type Signal, signal } from '@angular/core';

import {
  CODED,
  type CodedPlace,
  placeWithCode,
  type PlaceWithCode,
} from '../../../services/codes/places-with-code';
import { DbService } from '../../../services/db/db.service';
import type { AnyPlace } from '../../../services/elements/kinds';
import {
  allInBuildings,
  findIn,
  getAnlagen,
  getBauteile,
  getGebaeude,
  getRaume,
  type Named,
} from '../../../services/places/groups';

interface Choice {
  readonly id: number;
  readonly name: string;
}

interface Scanned {
  readonly code: string;
  /** Missing where the code leads to nothing that can be chosen. */
  readonly found?: { readonly place: PlaceWithCode; readonly objekt: string };
}

/** An element, chosen step by step or found by its code. Every choice clears those below it. */
export class ElementChoice {
  readonly #db = inject(DbService);
  readonly objekte: Signal<readonly Choice[]>;

  readonly kind = signal<AnyPlace | undefined>(undefined);
  readonly #typ = computed(() => this.kind()?.mst);
  /** The long list that holds the element, or the installation of the component. */
  readonly listed = computed(() => {
    const typ = this.kind()?.typ;
    if (typ === 'teil') return 'anlage';
    return typ === 'raum' || typ === 'anlage' ? typ : undefined;
  });

  /** Stands in place of the steps. */
  readonly scanned = linkedSignal<unknown, Scanned | undefined>({
    source: this.kind,
    computation: () => undefined,
  });

  readonly objekt: ReturnType<typeof below>;
  /** Another kind may begin with the same object. */
  readonly #begun = computed(() => [this.kind(), this.scanned(), this.objekt()]);

  /** 0 is also that of installations in no building. */
  readonly building = below(this.#begun);
  readonly buildings = resource({
    params: () => (this.#typ() !== 'Objekt' && this.objekt()) || undefined,
    loader: async ({ params }) => choices(await getGebaeude(this.#db, params)),
    defaultValue: [],
  });
  /** Is there something to choose without a building? Rooms always lie in one. */
  readonly outside = resource({
    params: () => (this.listed() === 'anlage' && this.objekt()) || undefined,
    loader: async ({ params }) =>
      !(await allInBuildings(this.#db, params, { uncategorised: true })),
    defaultValue: false,
  });

  /** A room or an installation. */
  readonly place = below(() => [this.#begun(), this.building()]);
  readonly places = resource({
    params: () => {
      const where = { listed: this.listed(), objekt: this.objekt(), geb_id: this.building() };
      return where.geb_id || this.outside.value() ? where : undefined;
    },
    loader: async ({ params: { listed, objekt, geb_id } }) => {
      if (listed === 'raum') return getRaume(this.#db, geb_id, { archived: false });
      if (!listed) return [];
      return getAnlagen(this.#db, objekt, { geb_id, archived: false, uncategorised: true });
    },
  });

  readonly component = below(() => [this.#begun(), this.place()]);
  readonly components = resource({
    params: () => (this.#typ() === 'Bauteil' && this.place()) || undefined,
    loader: async ({ params }) => choices(await getBauteile(this.#db, params)),
  });

  readonly #lastStep = computed((): Choice | undefined => {
    switch (this.#typ()) {
      case 'Objekt':
        return byId(this.objekte(), this.objekt());
      case 'Gebaeude':
        return byId(this.buildings.value(), this.building());
      case 'Bauteil':
        return byId(this.components.value(), this.component());
      default:
        return findIn(this.places.value() ?? [], this.place())?.item;
    }
  });
  /** Nothing before the last step. */
  readonly element = computed((): (Choice & { objekt_id: number }) | undefined => {
    if (this.scanned()) {
      const place = this.scanned()?.found?.place;
      return place && { ...place, name: place.name ?? '' };
    }
    const last = this.#lastStep();
    return last && { id: last.id, name: last.name, objekt_id: this.objekt() };
  });

  /** It begins with the object `first`, if that is offered. */
  constructor(objekte: Signal<readonly Choice[]>, first: Signal<number>) {
    this.objekte = objekte;
    this.objekt = linkedSignal({
      source: () => [this.kind(), this.scanned()],
      computation: () => byId(objekte(), first())?.id ?? 0,
    });
  }

  /**
   * Looks for the code among the chosen kind, then among the others of `kinds`: one that has it is
   * chosen too. What carries it is the element then, unless it lies outside of what is offered: a
   * floor, or something in another object.
   */
  async find(code: string, kinds: readonly AnyPlace[]): Promise<PlaceWithCode | undefined> {
    const scanned: Scanned = { code };
    this.scanned.set(scanned);
    const typs = new Set([this.kind()!, ...kinds].map(({ typ }) => typ).filter(isCoded));
    const place = await placeWithCode(this.#db, code, typs);
    const objekt = place && byId(this.objekte(), place.objekt_id);
    const isOffered = objekt && (place.typ !== 'raum' || place.geb_id);
    if (isOffered && this.scanned() === scanned) {
      this.kind.set(kinds.find(({ typ }) => typ === place.typ));
      this.scanned.set({ code, found: { place, objekt: objekt.name } });
    }
    return place;
  }
}

/** A choice that is cleared with every new one above it. */
export function below(above: () => unknown) {
  return linkedSignal({ source: above, computation: () => 0 });
}

const isCoded = (typ: string): typ is CodedPlace => (CODED as string[]).includes(typ);

function byId(all: readonly Choice[] | undefined, wanted: number): Choice | undefined {
  return all?.find(({ id }) => id === wanted);
}

function choices(all: readonly Named[]): Choice[] {
  return all.map(({ id, bezeichnung }) => ({ id, name: bezeichnung }));
}
