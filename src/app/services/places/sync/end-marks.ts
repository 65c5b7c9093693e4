import type { Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import { removeNotes } from '../../elements/notes';
import { CHANGED, NEW } from '../../elements/upload-state';
import { sqlList } from '../../pictures/kinds';
import { changedHere } from '../../records/server-notes';
import { PHOTO_OWNER } from './rekey';

/**
 * Ends the marks of rooms and installations that the server has as they are here. Their photos go up from
 * the registers alone, so where one waits the mark stays.
 */
export function endMarks(db: DbService): Promise<void> {
  return db.transaction(async (tx) => {
    const parts = await idsOf(
      tx,
      `SELECT id FROM vrk_anlagen_teile WHERE anlage_id IN
      (SELECT id FROM vrk_anlagen WHERE ${CHANGED.anlagen})`,
    );
    const changedParts = JSON.stringify([...(await changedHere(tx, 'teile', parts))]);
    // a component is found by the mark of its installation
    const waiting = `SELECT anlage_id FROM vrk_anlagen_teile
      WHERE anlage_id > 0 AND
        (${NEW} OR ${photographed('teile')} OR id IN (SELECT value FROM json_each(?)))`;
    const plant = `SELECT id FROM vrk_anlagen WHERE ${CHANGED.anlagen}
      AND NOT ${photographed('anlagen')} AND id NOT IN (${waiting})`;
    const rooms = `SELECT id FROM vrk_raumbuch
      WHERE ${CHANGED.raeume} AND NOT ${photographed('raeume')}`;

    await unmark(tx, 'anlagen', await idsOf(tx, plant, changedParts));
    await unmark(tx, 'raeume', await idsOf(tx, rooms));
  });
}

async function unmark(tx: Db, kind: 'anlagen' | 'raeume', ids: readonly number[]): Promise<void> {
  const changed = await changedHere(tx, kind, ids);
  const same = ids.filter((id) => !changed.has(id));
  const records = qb.updateTable(PLACES[kind].table as 'vrk_anlagen');
  await tx.querybatch([
    records.set({ in_bearbeitung: 0 }).where('id', 'in', among(same)),
    removeNotes('notLocked', kind, same),
  ]);
}

function photographed(kind: PlaceKind): string {
  const { bilder } = PLACES[kind];
  return `id IN (SELECT ${PHOTO_OWNER} FROM bilder_protokoll WHERE tp IN (${sqlList(bilder)}))`;
}

async function idsOf(tx: Db, sql: string, ...parameters: string[]): Promise<number[]> {
  return (await tx.query<{ id: number }>({ sql, parameters })).rows.map(({ id }) => id);
}
