import { type Entries, rowOf } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import type { ReplyList } from '../../db/reply-list';
import type { Row } from '../../db/schema';
import { among, qb } from '../../db/statements';
import { type ElementKind, ELEMENTS } from '../../elements/kinds';
import { valuesOf } from '../../elements/spez';
import type { Clash } from './delivery';

/** Records in a reply, by their server ids, and the values of their fields. */
export interface Incoming {
  readonly kind: ElementKind;
  /** The columns that the reply fills. */
  readonly columns: ReplyList;
  readonly records: ReadonlyMap<number, Entries>;
  readonly values: readonly (Value & { readonly online_id: number })[];
}

type Value = Pick<Row<'vrk_spezifikation_value'>, 'spez_id' | 'value'>;

/** What the tables of all kinds have, and what counts where they have it. */
interface RecordRow {
  readonly id: number;
  readonly online_id: number;
  readonly objekt_id: number;
  /** The server's number of it, by which users know it too. */
  readonly nr?: number;
  readonly in_bearbeitung?: number;
  readonly bilder?: number;
  readonly bilderliste?: string | null;
}

type Columns = Readonly<Record<string, unknown>>;

/** The camera counts the photos, and nobody enters the server's list of them. */
const NOT_ENTERED = ['id', 'bilder', 'bilderliste'];

/** Those of the records that are on the device. */
export async function recordsHere(db: Db, { kind, records }: Incoming): Promise<RecordRow[]> {
  const all = qb.selectFrom(ELEMENTS[kind].table as 'vrk_stoerung').selectAll();
  const ids = among<number | null>([...records.keys()]);
  return (await db.query(all.where('online_id', 'in', ids))).rows as RecordRow[];
}

/**
 * Those that are here in another state than in the reply. Photos that were taken here don't count:
 * they stay in any case. Where the table has no mark for changes, the other state may as well be the
 * server's.
 */
export async function clashes(db: Db, incoming: Incoming): Promise<Clash[]> {
  const { kind } = incoming;
  const rows = await recordsHere(db, incoming);
  const ids = among(rows.map(({ id }) => id));
  const fields = qb.selectFrom(valuesOf(kind)).selectAll().where('target_id', 'in', ids);
  const values = (await db.query(fields)).rows;

  return rows.flatMap((row) => {
    const { id, online_id, nr, in_bearbeitung } = row;
    const entered = values.filter(({ target_id }) => target_id === id);
    const changed = in_bearbeitung === 1;
    const unclear = in_bearbeitung === undefined && !isSame(incoming, row, entered);
    const name = `${(row as unknown as Columns)[ELEMENTS[kind].name] ?? ''}`;
    return changed || unclear ? [{ online_id, name: nr ? `${nr} - ${name}` : name, changed }] : [];
  });
}

function isSame(
  { columns: { columns, insert }, records, values }: Incoming,
  row: RecordRow,
  entered: readonly Value[],
): boolean {
  const sent = rowOf(records.get(row.online_id)!, insert.values);
  const stored = row as unknown as Columns;
  return (
    texts(entered) === texts(values.filter(({ online_id }) => online_id === row.online_id)) &&
    columns.every((name, i) => NOT_ENTERED.includes(name) || sameValue(stored[name], sent[i]))
  );
}

/** The server may write a number as a text. */
function sameValue(stored: unknown, sent: unknown): boolean {
  const text = (value: unknown) => String(value ?? '');
  return typeof stored === 'number' ? stored === Number(sent) : text(stored) === text(sent);
}

/** An empty field is as good as none. */
function texts(values: readonly Value[]): string {
  const filled = values.filter(({ value }) => value);
  return filled
    .map(({ spez_id, value }) => `${spez_id}=${value}`)
    .sort()
    .join();
}
