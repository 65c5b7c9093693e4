import type { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { addNotes, noted, type NotedKind } from './notes';

/*
 * The address of a page says which kind of record it shows, but not which one. That is noted in the
 * database: the key-value store is written too late for an app that is ended at once.
 */

/** The page of this kind shows the record from now on. */
export function noteOpened(db: DbService, kind: NotedKind, id: number): Promise<unknown> {
  const before = qb.deleteFrom('lokal_notes').where('kind', '=', kind).where('note', '=', 'opened');
  return db.querybatch([before, addNotes('opened', kind, [id])]);
}

/** The record that the page of this kind shows; 0 when it is gone. */
export async function openedOf(db: DbService, kind: NotedKind): Promise<number> {
  const [id = 0] = await noted(db, 'opened', kind);
  return id;
}
