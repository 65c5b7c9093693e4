import { setChanged } from '../../services/codes/stored-codes';
import type { Db, DbService } from '../../services/db/db.service';
import type { NewRow } from '../../services/db/schema';
import { type BatchElement, insertMany, qb, type SqlValue } from '../../services/db/statements';
import { type PlaceKind, PLACES } from '../../services/elements/kinds';
import { takeAlong } from '../../services/elements/move';
import { isUnclear } from '../../services/formats/numbers';
import { validateNumber } from '../../services/formats/text';
import { NOWHERE, type Place, type PlaceLevel } from '../../services/places/place';
import type { Given } from '../../services/places/sync/new-ids.service';
import { noteBeforeChange } from '../../services/records/first-change';
import { getlastID } from '../../services/server/ids';
import { serverId } from '../../services/transfer/upload/id-pairs';
import { withoutOpenForms } from '../../services/unfinished/left-forms';
import type { Field, FormRecord, RecordKind } from '../record/record-kind';

/** A record as its form starts with it. */
export interface OpenedRecord {
  readonly record: FormRecord;
  readonly place: Place;
  /** It was found by its code. */
  readonly scanned?: boolean;
  /** A copy that was never saved: its components come into its room with it. */
  readonly copied?: boolean;
  /** Whose fields it has while it has no category itself. */
  readonly category?: number;
}

/**
 * The stored record with its whole place. `within` is the place of what it belongs to: a component
 * stands where its installation does. Nothing when the record is gone.
 */
export async function openRecord(
  db: Db,
  kind: RecordKind,
  id: number,
  within: Place = NOWHERE,
): Promise<OpenedRecord | undefined> {
  const { rows } = await db.query<FormRecord>({
    sql: `SELECT * FROM ${kind.table} WHERE id = ?`,
    parameters: [id],
  });
  if (!rows.length) return undefined;
  const record = withoutZeros(kind, rows[0]);
  const levels = Object.entries(kind.place) as [PlaceLevel, string][];
  const own = levels.map(([level, column]) => [level, Number(record[column])]);
  return { record, place: await completed(db, { ...within, ...Object.fromEntries(own) }) };
}

/** As forms show it: a number that was never entered is stored as 0. */
export function withoutZeros({ fields }: RecordKind, record: FormRecord): FormRecord {
  const zeros = fields.filter(
    ({ input, column }) =>
      (input === 'whole' || input === 'decimal') && Number(record[column]) === 0,
  );
  return { ...record, ...Object.fromEntries(zeros.map(({ column }) => [column, ''])) };
}

/** The floor is that of the room. A room's own building may be empty or old: its floor knows better. */
async function completed(db: Db, place: Place): Promise<Place> {
  const { etage_id, raum_id } = place;
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_raumbuch')
      .select(['geschoss', 'gebaeude'])
      .where('id', '=', etage_id || raum_id),
  );
  if (!rows.length) return place;
  const [{ geschoss, gebaeude }] = rows;
  return etage_id
    ? { ...place, geb_id: gebaeude || place.geb_id }
    : { ...place, etage_id: geschoss };
}

export const NO_RECORD: FormRecord = {
  id: 0,
  online_id: 0,
  barcode: '',
  tech_id: 0,
  regisfacid: '',
  bilder: 0,
};

/** A record that was never saved; `given` is what it starts with. */
export function newRecord(
  kind: RecordKind,
  place: Place = NOWHERE,
  given: Partial<FormRecord> = {},
): OpenedRecord {
  const blank = ({ input, least }: Field) => least ?? (input === 'choice' ? 0 : '');
  const fields = kind.fields.map((field) => [field.column, blank(field)]);
  const record: FormRecord = { ...Object.fromEntries(fields), ...NO_RECORD, ...given };
  return { record, place };
}

const LEVELS: Record<PlaceKind, readonly PlaceLevel[]> = {
  objekte: ['objekt_id'],
  gebaeude: ['geb_id'],
  raeume: ['etage_id', 'raum_id'],
  anlagen: [],
  teile: [],
};

/** The same record once an upload has given it, its place or its owner the server's ids. */
export function renumbered(
  { element, owner = '' }: RecordKind,
  { record, place, ...rest }: OpenedRecord,
  { kind, pairs }: Given,
): OpenedRecord {
  const now = (id: unknown) => serverId(pairs, Number(id)) ?? Number(id);
  const levels = LEVELS[kind].map((level) => [level, now(place[level])]);
  const known = kind === element && serverId(pairs, record.id);
  return {
    ...rest,
    record: {
      ...record,
      ...(known && { id: known, online_id: known }),
      ...(owner && kind === 'anlagen' && { [owner]: now(record[owner]) }),
    },
    place: { ...place, ...Object.fromEntries(levels) },
  };
}

/** How many photos the stored record has. Nothing when it is gone. */
export async function photoCount(db: Db, kind: PlaceKind, id: number): Promise<number | undefined> {
  const records = qb.selectFrom(PLACES[kind].table as 'vrk_anlagen').select('bilder');
  const [found] = (await db.query(records.where('id', '=', id))).rows;
  return found && (found.bilder ?? 0);
}

/** What the form stores of a record. */
export function rowOf(kind: RecordKind, { record, place }: OpenedRecord): Record<string, SqlValue> {
  const row: Record<string, SqlValue> = { barcode: record.barcode, tech_id: record.tech_id };
  if (kind.regis) row['regisfacid'] = record.regisfacid;
  for (const [level, column] of Object.entries(kind.place))
    row[column] = place[level as PlaceLevel];
  for (const field of kind.fields)
    if (field.input !== 'read') row[field.column] = storedValue(field, record[field.column]);
  return row;
}

/** What isn't a number stays as it is: it came so, or the form settles it before it saves. */
function storedValue({ input, least = 0 }: Field, value: FormRecord[string]): SqlValue {
  if (isUnclear(value)) return value.typed;
  if (input !== 'whole' && input !== 'decimal') return value;
  const number = validateNumber(value);
  return Number.isNaN(number) ? value : Math.max(least, number);
}

/**
 * Stores the record, marks it for the next upload, moves what belongs to it along and lets
 * `saveFields` store its user-defined fields: all of it or, with a failure, nothing. Completes with
 * its id; with 0 when it is gone: its form can outlive the account that it came from.
 */
export function storePlace(
  db: DbService,
  kind: RecordKind,
  opened: OpenedRecord,
  saveFields: (id: number, tx: Db) => Promise<unknown>,
): Promise<number> {
  const table = kind.table as 'vrk_anlagen';
  const row = rowOf(kind, opened) as Partial<NewRow<'vrk_anlagen'>>;
  return db.transaction(async (tx) => {
    let { id } = opened.record;
    const owner = kind.owner ? { [kind.owner]: opened.record[kind.owner] } : {};
    // a new component changes its installation
    if (id) await noteBeforeChange(tx, kind.element, [id]);
    else if (kind.owner) await noteBeforeChange(tx, 'anlagen', [Number(owner[kind.owner])]);
    if (id) {
      const update = qb.updateTable(table).set(row).where('id', '=', id);
      const { changes } = await takeAlong(tx, kind.element, id, () => tx.query(update));
      if (!changes) return 0;
    } else {
      id = await getlastID(tx, kind.table);
      const all = { ...row, ...owner, id } as NewRow<'vrk_anlagen'>;
      await tx.querybatch([insertMany(table, [all])]);
    }
    await tx.querybatch([
      ...setChanged(kind.element, id, kind.marks),
      ...(opened.copied ? [componentsInto(id, opened.place.raum_id)] : []),
    ]);
    await saveFields(id, tx);
    await tx.query(withoutOpenForms);
    return id;
  });
}

function componentsInto(anlage_id: number, raum_id: number): BatchElement {
  return qb.updateTable('vrk_anlagen_teile').set({ raum_id }).where('anlage_id', '=', anlage_id);
}

export type Classification = Pick<FormRecord, 'tech_id' | 'regisfacid'>;

/** How the first record with this name is classified. */
export async function categoryOfName(
  db: Db,
  { table, name, regis }: RecordKind,
  text: string,
): Promise<Classification | undefined> {
  const { rows } = await db.query<Classification>({
    sql: `SELECT tech_id${regis ? ', regisfacid' : ''} FROM ${table} WHERE ${name} = ? LIMIT 1`,
    parameters: [text],
  });
  return rows.at(0);
}
