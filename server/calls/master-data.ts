import { type NewRow, type TableName, columnsOf } from '../../src/app/services/db/schema.ts';
import { MODULES } from '../portfolio/people.ts';
import type { Store } from '../store.ts';
import { BadRequest, type CallRequest, idList, rowList } from './call.ts';
import { FIELD_VALUES, type List, PLACES, list, rowsOf } from './lists.ts';

/** What a device keeps for itself in its rows. */
const OF_THE_DEVICE = ['id', 'online_id', 'in_bearbeitung', 'bilder', 'bildernamen'];

interface Kind {
  readonly table: TableName;
  readonly values: TableName;
  /** What a change takes from the device: only what it was given by a download, or it would empty the rest. */
  readonly changes: readonly string[];
}

const kind = (place: List, values: List): Kind => ({
  table: place.table,
  values: values.table,
  changes: place.fields.filter((name) => name !== 'id'),
});

/** The kinds of record by the name of their list in the request. */
const KINDS: Readonly<Record<string, Kind>> = {
  objektes: kind(list('vrk_objekte', ['name', 'kurzname']), FIELD_VALUES.spezo),
  gebaeude: kind(PLACES.geb, FIELD_VALUES.spezgeb),
  raume: kind(PLACES.raum, FIELD_VALUES.spezr),
  anlagen: kind(PLACES.anlagen, FIELD_VALUES.speza),
  bauteile: kind(PLACES.teile, FIELD_VALUES.spezb),
};

export type DeviceRow = Readonly<Record<string, unknown>>;

/** Those of the columns that came. */
export const pick = (row: DeviceRow, columns: readonly string[]) =>
  Object.fromEntries(columns.filter((name) => name in row).map((name) => [name, row[name]]));

export const masterData = {
  /** Stores records of one kind with their field values and answers the ids they have here. */
  daUpload({ store, data, note }: CallRequest) {
    const name = Object.keys(KINDS).find((each) => each in data);
    if (!name) throw new BadRequest('a list of records is missing');
    const kind = KINDS[name]!;
    const rows = rowList(data[name]);
    const newIds = new Map(rows.map((row) => [Number(row['id']), keep(store, kind, row)]));
    const floors = name === 'raume' ? moveToFloors(store, rows, newIds) : undefined;
    keepValues(store, kind.values, data['spez'], newIds);

    const created = [...newIds].filter(([old, id]) => old !== id).length;
    note(`${rows.length} ${name}, ${created} of them new`);
    return {
      // Ids may come as texts; these do, so that nobody relies on numbers.
      ids: rows.map((row) => ({
        altID: row['id'],
        neuID: String(newIds.get(Number(row['id']))),
        ...(floors && { neuGeschossID: floors.get(row) }),
      })),
    };
  },

  /** Everything below the given objects, for a device that takes them out. */
  objekinfoherunterladen({ store, data, note }: CallRequest) {
    const ids = idList(data['data1']);
    note(`objects ${ids.join(', ')}`);
    const below = (list: List, object = 'objekt_id') => asTexts(rowsOf(store, list, object, ids));
    return {
      raum: below(PLACES.raum),
      geb: below(PLACES.geb),
      anlagen: below(PLACES.anlagen),
      teile: below(PLACES.teile, objectOf('vrk_anlagen', 'anlage_id')),
    };
  },

  getSpezDA({ store, data }: CallRequest) {
    const ids = idList(data['ids']);
    const componentObject =
      '(SELECT A.objekt_id FROM vrk_anlagen_teile T JOIN vrk_anlagen A ON A.id = T.anlage_id WHERE T.id = target_id)';
    const below = (list: List, object: string) => asTexts(rowsOf(store, list, object, ids));
    return {
      spezb: below(FIELD_VALUES.spezb, componentObject),
      spezr: below(FIELD_VALUES.spezr, objectOf('vrk_raumbuch', 'target_id')),
      speza: below(FIELD_VALUES.speza, objectOf('vrk_anlagen', 'target_id')),
    };
  },
};

/** Nobody has promised numbers to the app. */
const asTexts = (rows: readonly DeviceRow[]) =>
  rows.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([name, value]) => [name, value === null ? null : String(value)]),
    ),
  );

const objectOf = (table: TableName, column: string) =>
  `(SELECT P.objekt_id FROM ${table} P WHERE P.id = ${column})`;

/** Updates the record, or makes a new one where the server has none of that id. */
export function keep(store: Store, { table, changes }: Kind, row: DeviceRow): number {
  const known = Number(row['online_id']);
  if (known > 0 && store.update(table, known, pick(row, changes))) return known;
  const values = pick(
    row,
    columnsOf(table).filter((column) => !OF_THE_DEVICE.includes(column)),
  );
  // A new object would be offered by no module after the next download.
  if (table === 'vrk_objekte')
    Object.assign(values, { module: values['module'] || MODULES, qc: 1, qs: 1 });
  return store.insert(table, values as NewRow<typeof table>);
}

/**
 * Rooms name their floor by the device's id; answers the server's floor id for each row. A floor that
 * never came leaves the room with an id that nobody here knows.
 */
function moveToFloors(
  store: Store,
  rows: readonly DeviceRow[],
  newIds: ReadonlyMap<number, number>,
): Map<DeviceRow, number> {
  return new Map(
    rows.map((row) => {
      const floor = Number(row['geschoss']);
      const geschoss = newIds.get(floor) ?? floor;
      // A room that names no building stands in that of its floor.
      store.run(
        `UPDATE vrk_raumbuch SET geschoss = ?, gebaeude = coalesce(nullif(gebaeude, 0),
           (SELECT F.gebaeude FROM vrk_raumbuch F WHERE F.id = ?), 0) WHERE id = ?`,
        geschoss,
        geschoss,
        newIds.get(Number(row['id'])),
      );
      return [row, geschoss];
    }),
  );
}

/**
 * The list of a request takes the place of all values that its records had; without one these stay. An
 * element has one value for each field, which keeps its id here, and none for an empty one.
 */
export function keepValues(
  store: Store,
  table: TableName,
  list: unknown,
  newIds: ReadonlyMap<number, number>,
): void {
  if (!list) return;
  const values = new Map(
    rowList(list).map(({ target_id, spez_id, value }) => {
      const target = newIds.get(Number(target_id));
      return [`${target} ${Number(spez_id)}`, { target, spez_id, value }];
    }),
  );
  const fields = `SELECT id, target_id || ' ' || spez_id AS field FROM ${table}
    WHERE target_id IN (SELECT value FROM json_each(?))`;
  const stored = store.all<{ id: number; field: string }>(fields, [...newIds.values()]);
  const ids = new Map(stored.map(({ id, field }) => [field, id]));
  store.run(`DELETE FROM ${table} WHERE target_id IN (SELECT value FROM json_each(?))`, [
    ...newIds.values(),
  ]);
  for (const [field, { target, spez_id, value }] of values)
    if (target && value)
      store.run(
        `INSERT INTO ${table} (id, target_id, spez_id, value) VALUES (?, ?, ?, ?)`,
        ids.get(field) ?? null,
        target,
        spez_id,
        value,
      );
}
