import { inject, Injectable } from '@angular/core';

import type { Entries } from '../../../platform/sqlite/records';
import { Back } from '../../back/back.service';
import { DbService } from '../../db/db.service';
import { noted } from '../../elements/notes';
import { log } from '../../log';
import { ObjectInfo, type Waiting } from '../../places/collection/object-info';
import type { PlacesThere } from '../../places/collection/object-info-rows';
import { listsOfParts, partsIn } from '../../places/register/refresh-data';
import { isOwnField } from '../../records/entered-values';
import { knownOf } from '../../records/server-notes';
import { isUnreached, Server, ServerError } from '../../server/call';
import { ServerConnection } from '../../server/connection';
import {
  type Changed,
  compare,
  type Compared,
  type Difference,
  type KnownRecord,
  SOON,
} from './changed-elsewhere';
import { IN_OBJECTS, type Place } from './changed-places';
import { bringUnseen } from './unseen-columns';

/** From how many rooms and installations on an object is large, and the most that an answer can hold. */
const MANY = { large: 1000, most: 10_000 };

/** Nobody waits for more requests with one place each. */
const MOST_SINGLE = 50;

/** The room or installation whose reply tells of the place. */
const askedFor = ({ kind, id, anlage_id }: Place) =>
  kind === 'raeume' ? ({ kind, id } as const) : ({ kind: 'anlagen', id: anlage_id ?? id } as const);

const keyOf = ({ kind, id }: { readonly kind: string; readonly id: number }) => `${kind} ${id}`;

/**
 * Compares places with those of the server. Only the answer about a whole object tells all that was entered
 * in them.
 */
@Injectable({ providedIn: 'root' })
export class PlacesElsewhere {
  readonly #back = inject(Back);
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #info = inject(ObjectInfo);
  readonly #server = inject(Server);

  async changedInRegister(places: readonly Place[]): Promise<Compared> {
    return this.#withMoved(places, await this.#inTheirObjects(places));
  }

  async changedInObjects(places: readonly Place[]): Promise<Compared> {
    const objekte = [...new Set(places.map(({ objekt }) => objekt))];
    return this.#withMoved(places, await this.#info.all(objekte), true);
  }

  /**
   * What the answer about their objects lacks is asked for one by one: others may have moved it to another
   * object.
   */
  async #withMoved(
    places: readonly Place[],
    there: readonly PlacesThere[],
    collected = false,
  ): Promise<Compared> {
    const brought = this.#db.transaction(async (tx) =>
      bringUnseen(tx, places, there, collected && this.#back.hasForm()),
    );
    // on a full storage the user is asked about that, too
    await brought.catch((error) => log('bringUnseen', error));
    const told = keysIn(there);
    // no call tells of a single building
    const left = places.filter((place) => place.kind !== 'gebaeude' && !told.has(keyOf(place)));
    const single = await this.#oneByOne(left);
    return { ...single, open: [...(await this.#compare(places, there)), ...single.open] };
  }

  /** The answer about large ones mustn't cost the others theirs, and patience begins anew with each piece of it. */
  async #inTheirObjects(places: readonly Place[]): Promise<readonly PlacesThere[]> {
    const { small, large } = await this.#objectsOf(places);
    const answers = [await this.#all(small, { patience: SOON })];
    const signal = AbortSignal.timeout(SOON);
    answers.push(...(await Promise.all(large.map((objekt) => this.#all([objekt], { signal })))));
    return answers.flat();
  }

  /** Nothing where that answer breaks or doesn't come soon. */
  async #all(objekte: readonly number[], how: Waiting): Promise<readonly PlacesThere[]> {
    if (!objekte.length) return [];
    try {
      return await this.#info.all(objekte, { tested: true, ...how });
    } catch (error) {
      log('compare', error);
      // on a dead line nobody waits for each place as well
      if (error instanceof ServerError && ['stalled', 'aborted'].includes(error.kind))
        await this.#connection.checkConn();
      return [];
    }
  }

  /** Those where the server may have the places, which can have been moved here, without the largest. */
  async #objectsOf(places: readonly Place[]): Promise<Record<'small' | 'large', number[]>> {
    const asked = places.map(askedFor);
    const objekte: unknown[] = [];
    for (const kind of ['raeume', 'anlagen'] as const) {
      const ids = asked.filter((each) => each.kind === kind).map(({ id }) => id);
      for (const states of (await knownOf(this.#db, kind, ids)).values())
        objekte.push(...states.map((state) => Number(state['objekt_id'])));
    }
    const { rows } = await this.#db.query<{ objekt_id: number; size: number }>({
      sql: `SELECT objekt_id, count(*) AS size FROM
          (SELECT objekt_id FROM vrk_raumbuch UNION ALL SELECT objekt_id FROM vrk_anlagen)
        WHERE objekt_id IN (SELECT value FROM json_each(?)) GROUP BY objekt_id HAVING size <= ?`,
      parameters: [JSON.stringify(objekte), MANY.most],
    });
    const ids = (large: boolean) =>
      rows.filter(({ size }) => size > MANY.large === large).map(({ objekt_id }) => objekt_id);
    return { small: ids(false), large: ids(true) };
  }

  /**
   * Each place comes in a reply of its own, a component in that of its installation. One that breaks says
   * nothing of the others.
   */
  async #oneByOne(places: readonly Place[]): Promise<Compared> {
    const asked = new Map(places.map(askedFor).map((each) => [keyOf(each), each]));
    if (asked.size > MOST_SINGLE) return { open: await this.#notLocked(places) };
    const there: PlacesThere[] = [];
    const failures = new Map<string, unknown>();
    const ask = async ({ kind, id }: ReturnType<typeof askedFor>) => {
      const func = kind === 'anlagen' ? 'loadAnlageData' : 'loadRaeumeData';
      const lists = { lists: [kind], mayLack: listsOfParts(kind) };
      const options = { body: { data: [id] }, tested: true, patience: SOON, ...lists };
      const answer = this.#server.call<Record<string, readonly Entries[]>>(func, {}, options);
      await answer.then(
        (reply) => there.push(...partsIn(kind, reply)),
        (error) => failures.set(keyOf({ kind, id }), error),
      );
    };
    await Promise.all(Array.from(asked.values(), ask));
    // others may have moved them to another object: the answer about that tells more
    const here = new Set(places.map(({ objekt }) => objekt));
    const now = there.flatMap(({ records }) => records.map((each) => Number(each['objekt_id'])));
    const others = new Set(now.filter((objekt) => objekt > 0 && !here.has(objekt)));
    there.push(...(await this.#all([...others], { signal: AbortSignal.timeout(SOON) })));
    const told = keysIn(there);
    const errors = [...failures.values()];
    // a component that its installation lacks there was moved to another one
    const unknown = places.filter(
      (place) =>
        !told.has(keyOf(place)) && (place.kind === 'teile' || failures.has(keyOf(askedFor(place)))),
    );
    return {
      open: [...(await this.#compare(places, there)), ...unknown],
      failure: errors.find(isUnreached) ?? errors.at(0),
    };
  }

  /** Those that others could change meanwhile. */
  async #notLocked(places: readonly Place[]): Promise<readonly Place[]> {
    const late = new Set<string>();
    for (const kind of ['raeume', 'anlagen'] as const)
      for (const id of await noted(this.#db, 'notLocked', kind)) late.add(keyOf({ kind, id }));
    return places.filter((place) => late.has(keyOf(askedFor(place))));
  }

  async #compare(
    rows: readonly KnownRecord[],
    there: readonly PlacesThere[],
  ): Promise<readonly Changed[]> {
    const changed: Changed[] = [];
    for (const kind of IN_OBJECTS) {
      const own = rows.filter((row) => row.kind === kind);
      const lists = there.filter((each) => each.kind === kind);
      const records = lists.flatMap((each) => each.records) as Entries[];
      const values = lists.flatMap((each) => each.values) as Entries[];
      if (own.length) changed.push(...(await compare(this.#db, kind, own, { records, values })));
    }
    return changed.map(counting).filter(({ differences }) => differences.length);
  }
}

/** Which records are in these lists. */
const keysIn = (there: readonly PlacesThere[]) =>
  new Set(
    there.flatMap(({ kind, records }) => records.map(({ id }) => keyOf({ kind, id: Number(id) }))),
  );

/**
 * No call tells what was entered into the user-defined fields of buildings, and a room that names no
 * building here has that of its floor there.
 */
function counting({ differences, ...row }: Changed): Changed {
  const counts = ({ field, here }: Difference) =>
    row.kind === 'gebaeude' ? isOwnField(field) : field !== 'gebaeude' || !!here;
  return { ...row, differences: differences.filter(counts) };
}
