import type { Db } from '../../db/db.service';
import type { TableName } from '../../db/schema';
import { PLACES, SENT, type SentKind } from '../../elements/kinds';
import { NEW, OBJECT_OF, OUT } from '../../elements/upload-state';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { foundIn } from '../evaluations/findings';
import { gone, placeColumns } from './unsent-places';
import type { Holder, Outcome } from './upload-results';

type Waiting = Extract<Outcome, { is: 'held' }>;

/** Why records have to wait, by their ids. */
export type Held = ReadonlyMap<number, Waiting>;

/** Rows in which a record names places, with the column that holds the record's id. */
interface Naming {
  readonly table: TableName;
  readonly key: string;
}

type Found = Omit<Holder, 'list' | 'floor'> & {
  readonly record: number;
  readonly floor?: 0 | 1;
  readonly collected: 0 | 1;
};

const LISTS: Partial<Record<SentKind, string>> = {
  gebaeude: 'SERVICES.modules.menu1.rooms',
  raeume: 'SERVICES.modules.menu1.rooms',
  anlagen: 'SERVICES.modules.menu1.units',
  teile: 'SERVICES.modules.menu1.units',
  equipment: 'EQUIPMENT.equipment',
  quickcheck: 'CHECK.title',
  servicecheck: 'QS.title',
  zustandsbewertung: 'ZB.title',
};
/** Objects go up there, with all that lies in them while they are out. */
const COLLECTION = 'SERVICES.modules.menu5.title';

/**
 * Those of the records that name a place which the server doesn't know: it would store an id of this
 * device. What belongs to an object that was deleted here has nowhere to go either.
 */
export async function heldByPlaces(
  db: Db,
  ids: readonly number[],
  ...rows: readonly Naming[]
): Promise<Held> {
  const held = new Map<number, Waiting>(await withoutObject(db, ids, rows[0]));
  const places = rows.flatMap(({ table, key }) =>
    placeColumns(table).map(({ place, fieldname, where }) => {
      const { table: places, name } = PLACES[place];
      return `SELECT record, '${place}' AS kind, id, ${name} AS name,
          ${place === 'raeume' ? 'geschoss = 0' : 'false'} AS floor,
          ${OBJECT_OF[place]} IN ${OUT} AS collected
        FROM (SELECT ${key} AS record, "${fieldname}" AS place FROM ${table}
          WHERE ${key} IN (SELECT value FROM json_each(?1)) AND ${where})
        JOIN ${places} ON id = place WHERE ${NEW}`;
    }),
  );
  for (const [id, by] of await holdersIn(db, ids, places))
    held.set(id, { is: 'held', why: 'placefirst', by });
  return held;
}

/** The evaluations that defects or measures belong to, by the ids of these. */
export function evaluationsOf(
  db: Db,
  kind: 'mangel' | 'massnahmen',
  ids: readonly number[],
): Promise<ReadonlyMap<number, Holder[]>> {
  const evaluations = (Object.keys(CHECKS) as CheckRecord[]).map((record) => {
    const { table, key } = CHECKS[record];
    return `SELECT found.id AS record, '${record}' AS kind, evaluation.${key} AS id,
        evaluation.${SENT[record].name} AS name, 0 AS collected
      FROM (${foundIn(record, kind)}) AS found
      JOIN ${table} AS evaluation ON evaluation.${key} = found.evaluation
      WHERE found.id IN (SELECT value FROM json_each(?1))`;
  });
  return holdersIn(db, ids, evaluations);
}

/** The new equipment that inventories count, by the ids of these. */
export function newItemsIn(db: Db, ids: readonly number[]): Promise<ReadonlyMap<number, Holder[]>> {
  return holdersIn(db, ids, [
    `SELECT inventur_id AS record, 'equipment' AS kind, item.id, item.bezeichnung AS name,
        0 AS collected
      FROM vrk_equipment_inventur_detail JOIN vrk_equipment AS item ON item.id = equipment_id
      WHERE inventur_id IN (SELECT value FROM json_each(?1)) AND ${NEW}`,
  ]);
}

async function withoutObject(db: Db, ids: readonly number[], { table, key }: Naming) {
  if (!placeColumns(table).some(({ fieldname }) => fieldname === 'objekt_id')) return [];
  const { rows } = await db.query<{ id: number }>({
    sql: `SELECT DISTINCT ${key} AS id FROM ${table}
      WHERE ${key} IN (SELECT value FROM json_each(?)) AND ${gone('objekte', 'objekt_id')}`,
    parameters: [JSON.stringify(ids)],
  });
  return rows.map(({ id }) => [id, { is: 'held', why: 'objectgone' }] as const);
}

async function holdersIn(
  db: Db,
  ids: readonly number[],
  queries: readonly string[],
): Promise<ReadonlyMap<number, Holder[]>> {
  const found = new Map<number, Holder[]>();
  if (!queries.length) return found;
  const { rows } = await db.query<Found>({
    sql: queries.join(' UNION '),
    parameters: [JSON.stringify(ids)],
  });
  for (const { record, collected, kind, id, name, floor } of rows) {
    const list = kind === 'objekte' || collected ? COLLECTION : LISTS[kind as SentKind]!;
    found.set(record, [...(found.get(record) ?? []), { kind, id, name, floor: !!floor, list }]);
  }
  return found;
}
