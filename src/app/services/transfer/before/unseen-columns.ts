import type { Db } from '../../db/db.service';
import { qb } from '../../db/statements';
import { PLACES } from '../../elements/kinds';
import { type PlacesThere, rowsOf } from '../../places/collection/object-info-rows';
import { enteredHere } from '../../records/entered-values';
import { knownOf, noteBrought } from '../../records/server-notes';
import type { KnownRecord } from './changed-elsewhere';

/** What the answer lacks when the form of a single place opens: here it is as old as the account. */
const UNSEEN = {
  gebaeude: [],
  raeume: ['kostenstelle'],
  anlagen: ['standardbezeichnung'],
  teile: ['standardbezeichnung'],
} as const;

/**
 * Brings what others have entered there to places that are about to go up, where it wasn't changed here: to a
 * question about it there would be no good answer. As no form writes it back, it comes in any case, whatever
 * else was changed. No list would show an archived installation, so the user is asked about that. So he is about
 * designations while one of the forms of data collection is open (`shown`): they have them.
 */
export async function bringUnseen(
  tx: Db,
  places: readonly KnownRecord[],
  there: readonly PlacesThere[],
  shown: boolean,
): Promise<void> {
  for (const { kind, records } of there) {
    if (shown && kind !== 'raeume') continue;
    const ids = places.filter((place) => place.kind === kind).map(({ id }) => id);
    const [known, here] = [await knownOf(tx, kind, ids), await enteredHere(tx, kind, ids)];
    for (const row of rowsOf(kind, records) as Record<string, unknown>[]) {
      const id = Number(row['id']);
      const isUnchanged = (column: string) =>
        known.get(id)?.every((state) => (state[column] ?? '') === (here(id)[column] ?? ''));
      const brought = UNSEEN[kind].filter((column) => column in row && isUnchanged(column));
      if (!brought.length) continue;
      const values = Object.fromEntries(brought.map((column) => [column, row[column]]));
      const rows = qb.updateTable(PLACES[kind].table as 'vrk_anlagen');
      await tx.query(rows.set(values).where('id', '=', id));
    }
    await noteBrought(tx, kind, ids, new Map(ids.map((id) => [id, here(id)])));
  }
}
