import { inject, Injectable } from '@angular/core';

import type { Entries } from '../../../platform/sqlite/records';
import { DbService } from '../../db/db.service';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import { OBJECT_OF, OUT } from '../../elements/upload-state';
import { ObjectInfo } from '../../places/collection/object-info';
import type { PlacesThere } from '../../places/collection/object-info-rows';
import { listsOfParts, partsIn } from '../../places/register/refresh-data';
import { isOwnField } from '../../records/entered-values';
import { changedHere, knownOf } from '../../records/server-notes';
import { isUnreached, Server } from '../../server/call';
import {
  type Changed,
  compare,
  type Compared,
  type Difference,
  type KnownRecord,
  SOON,
} from './changed-elsewhere';
import type { RecordIds } from './unclear-answers.service';

const IN_OBJECTS = ['gebaeude', 'raeume', 'anlagen', 'teile'] as const;

/** A place with its object. */
interface Place extends KnownRecord {
  readonly objekt: number;
  /** Of a component, its installation. */
  readonly anlage_id?: number;
}

/** The place whose reply tells of it. */
const askedFor = ({ id, anlage_id }: Place) => anlage_id ?? id;

/**
 * Compares places with those of the server. No call gives several of them that lie anywhere: what was
 * changed in a register is asked for one by one, what lies in an object that is out with all of it.
 */
@Injectable({ providedIn: 'root' })
export class PlacesElsewhere {
  readonly #db = inject(DbService);
  readonly #info = inject(ObjectInfo);
  readonly #server = inject(Server);

  /**
   * Of records that were changed in a register what goes up: installations have components, and what is
   * here as it was there stays out of it.
   */
  async inRegister(kind: 'anlagen' | 'raeume', ids: readonly number[]): Promise<readonly Place[]> {
    const text = JSON.stringify(ids);
    const own = await this.#changed(kind, await this.#known(kind, 'id', text));
    if (kind === 'raeume') return own;
    const parts = await this.#known('teile', 'anlage_id', text);
    return [...own, ...(await this.#changed('teile', parts))];
  }

  /**
   * Each place comes in a reply of its own, a component in that of its installation. One that breaks says
   * nothing of the others.
   */
  async changedInRegister(kind: 'anlagen' | 'raeume', places: readonly Place[]): Promise<Compared> {
    const func = kind === 'anlagen' ? 'loadAnlageData' : 'loadRaeumeData';
    const lists = { lists: [kind], mayLack: listsOfParts(kind) };
    const there: PlacesThere[] = [];
    const failures = new Map<number, unknown>();
    const ask = async (id: number) => {
      const options = { body: { data: [id] }, tested: true, patience: SOON, ...lists };
      const reply = this.#server.call<Record<string, readonly Entries[]>>(func, {}, options);
      await reply.then(
        (lists) => there.push(...partsIn(kind, lists)),
        (error) => failures.set(id, error),
      );
    };
    await Promise.all(Array.from(new Set(places.map(askedFor)), ask));
    const unanswered = places.filter((place) => failures.has(askedFor(place)));
    const errors = [...failures.values()];
    return {
      open: [...(await this.#compare(places, there)), ...unanswered],
      failure: errors.find(isUnreached) ?? errors.at(0),
    };
  }

  /** Those of the records that lie in objects which are out, as far as they were changed here. */
  async inObjects(records: RecordIds): Promise<readonly Place[]> {
    const found: Place[] = [];
    for (const kind of IN_OBJECTS) {
      const ids = [...(records[kind] ?? [])];
      if (!ids.length) continue;
      const lying = `${OBJECT_OF[kind]} IN ${OUT} AND id`;
      const rows = await this.#known(kind, lying, JSON.stringify(ids));
      found.push(...(await this.#changed(kind, rows)));
    }
    return found;
  }

  async changedInObjects(rows: readonly Place[]): Promise<readonly Changed[]> {
    const objekte = [...new Set(rows.map(({ objekt }) => objekt))];
    return this.#compare(rows, await this.#info.all(objekte));
  }

  /** Those that were changed here, as far as it is noted what they were. */
  async #changed<Row extends KnownRecord>(
    kind: PlaceKind,
    rows: readonly Row[],
  ): Promise<readonly Row[]> {
    const ids = rows.map(({ id }) => id);
    const changed = await changedHere(this.#db, kind, ids);
    const noted = await knownOf(this.#db, kind, [...changed]);
    return rows.filter(({ id }) => noted.has(id));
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

  async #known(kind: PlaceKind, which: string, ids: string): Promise<Place[]> {
    const { rows } = await this.#db.query<Place>({
      sql: `SELECT *, '${kind}' AS kind, ${OBJECT_OF[kind]} AS objekt FROM ${PLACES[kind].table}
        WHERE online_id > 0 AND ${which} IN (SELECT value FROM json_each(?))`,
      parameters: [ids],
    });
    return rows;
  }
}

/**
 * No call tells what was entered into the user-defined fields of buildings, and a room that names no
 * building here has that of its floor there.
 */
function counting({ differences, ...row }: Changed): Changed {
  const counts = ({ field, here }: Difference) =>
    row.kind === 'gebaeude' ? isOwnField(field) : field !== 'gebaeude' || !!here;
  return { ...row, differences: differences.filter(counts) };
}
