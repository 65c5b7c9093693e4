import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import type { ReplyList } from '../../db/reply-list';
import type { Row } from '../../db/schema';
import { among, qb } from '../../db/statements';
import { type ElementKind, ELEMENTS } from '../../elements/kinds';
import { changedHere } from '../../records/server-notes';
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

/** Those of the records that are on the device. */
export async function recordsHere(db: Db, { kind, records }: Incoming): Promise<RecordRow[]> {
  const all = qb.selectFrom(ELEMENTS[kind].table as 'vrk_stoerung').selectAll();
  const ids = among<number | null>([...records.keys()]);
  return (await db.query(all.where('online_id', 'in', ids))).rows as RecordRow[];
}

/**
 * Those that were changed here, or of which nobody knows that. Photos that were taken here don't count: they
 * stay in any case. Where the table has no mark for changes the notes tell, and what is typed in a form.
 */
export async function clashes(db: Db, incoming: Incoming): Promise<Clash[]> {
  const { kind, records } = incoming;
  const rows = await recordsHere(db, incoming);
  const ids = rows.flatMap(({ id, in_bearbeitung }) => (in_bearbeitung === undefined ? id : []));
  const forms = qb.selectFrom('lokal_unfinished').select('record_id').where('kind', '=', kind);
  const typed = (await db.query(forms.where('record_id', 'in', among(ids)))).rows;
  const touched = new Set([
    ...(await changedHere(db, kind, ids)),
    ...typed.map(({ record_id }) => record_id),
  ]);

  return rows.flatMap((row) => {
    const { id, online_id, nr, in_bearbeitung } = row;
    const changed = in_bearbeitung === 1;
    const here = row as unknown as Entries;
    const name = `${here[ELEMENTS[kind].name] ?? ''}`;
    const isSame = notifier(here) === notifier(records.get(online_id)!);
    return changed || touched.has(id) || !isSame
      ? [{ online_id, name: nr ? `${nr} - ${name}` : name, changed }]
      : [];
  });
}

/** Users choose who has told of a fault, and no note holds that. */
const notifier = (fault: Entries) => Number(fault['st_melder2_id'] ?? 0);
