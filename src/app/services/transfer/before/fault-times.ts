import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import type { Statement } from '../../db/statements';
import type { Server } from '../../server/call';

/** Forms write the time of their own change over the one that came. */
export function noteTimes(ids: readonly number[]): Statement[] {
  const parameters = [JSON.stringify(ids)];
  const which = 'FROM vrk_stoerung WHERE online_id IN (SELECT value FROM json_each(?))';
  return [
    {
      sql: `DELETE FROM lokal_notes WHERE kind = 'stoerungen' AND note LIKE 'edited %'
        AND record_id IN (SELECT id ${which})`,
      parameters,
    },
    {
      sql: `INSERT INTO lokal_notes (kind, record_id, note)
        SELECT 'stoerungen', id, 'edited ' || edit_time ${which}`,
      parameters,
    },
  ];
}

/**
 * For changes that go up. Without it, one whose answer never came would look like somebody else's at the
 * next try.
 */
export function noteOwnTimes(ids: readonly number[]): Statement {
  return {
    sql: `INSERT INTO lokal_notes (kind, record_id, note)
      SELECT 'stoerungen', id, 'edited ' || edit_time FROM vrk_stoerung
      WHERE online_id > 0 AND id IN (SELECT value FROM json_each(?))
      EXCEPT SELECT kind, record_id, note FROM lokal_notes`,
    parameters: [JSON.stringify(ids)],
  };
}

/**
 * Those of the faults that were edited on the server since they came from there, though not by this
 * device. `unsure` are those of which that is to be expected when nobody can tell.
 */
export async function editedElsewhere(
  db: Db,
  server: Server,
  faults: readonly { readonly id: number; readonly online_id: number }[],
  unsure: ReadonlySet<number>,
): Promise<ReadonlySet<number>> {
  const { data } = await server.call<{ data: readonly Entries[] }>(
    'downloadMst',
    { typ: 'sto' },
    { body: { data1: faults.map(({ online_id }) => online_id), data2: [] }, lists: ['data'] },
  );
  const { rows } = await db.query<{ record_id: number; note: string }>({
    sql: "SELECT record_id, note FROM lokal_notes WHERE kind = 'stoerungen' AND note LIKE 'edited %'",
    parameters: [],
  });
  const there = new Map(
    data.map((each) => [Number(each['online_id']), `edited ${each['edit_time']}`]),
  );
  const edited = faults.filter(({ id, online_id }) => {
    const known = rows.filter(({ record_id }) => record_id === id).map(({ note }) => note);
    const now = there.get(online_id);
    return now && known.length ? !known.includes(now) : unsure.has(id);
  });
  return new Set(edited.map(({ id }) => id));
}
