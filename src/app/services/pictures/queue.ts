import { safeName } from '../../platform/paths';
import type { Db } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, type ManyRows, qb } from '../db/statements';
import { recordFolder, type RecordPictures } from '../elements/kinds';
import {
  FLOOR_PHOTOS,
  kindsOf,
  ownerTable,
  PART,
  type PictureGroup,
  type PictureOwner,
} from './kinds';

/** A picture that waits for its upload. */
export type QueueRow = Row<'bilder_protokoll'>;

/** A file in a picture folder, queued or not. */
export type Picture = Pick<QueueRow, 'pfad' | 'fname'>;

export function picturePath({ pfad, fname }: Picture): string {
  return `${pfad}/${safeName(fname ?? '')}`;
}

/** The queue ids of the pictures that are due, which means that the server knows their owner. */
export async function bildertasks(db: Db, typ: PictureGroup): Promise<number[]> {
  const { rows } = await db.query(queued(typ).select('id').where('tosend', '=', 1));
  return rows.map(({ id }) => id);
}

/**
 * The queue ids of all pictures, due or not: of records by their own ids (`lokalid`), of everything
 * in objects, evaluations or activities by theirs (`objekt_id`).
 */
export async function bildertasksfor(
  db: Db,
  typ: PictureGroup,
  column: 'lokalid' | 'objekt_id',
  ids: readonly number[],
): Promise<number[]> {
  const { rows } = await db.query(
    queued(typ)
      .select('id')
      .where((row) => {
        const own = row(column, 'in', among(ids));
        if (column === 'objekt_id') return own;
        // left behind by an earlier try, after which they name the record by its server id alone
        const table = ownerTable(kindsOf(typ)[0] as RecordPictures) as 'vrk_equipment';
        const known = qb.selectFrom(table).select('online_id').where('id', 'in', among(ids));
        return row.or([own, row.and([row('tosend', '=', 1), row('onlineid', 'in', known)])]);
      }),
  );
  return rows.map(({ id }) => id);
}

/** Finds the pictures of exactly this question on this element. */
export function ofQuestion({ pfad, id, onlineid, objekt_id, itemid, part }: PictureOwner) {
  return queued(pfad)
    .select(['pfad', 'fname'])
    .where('lokalid', '=', id)
    .where('onlineid', '=', onlineid)
    .where('objekt_id', '=', objekt_id)
    .where('itemid', '=', itemid)
    .where('pfad', part ? 'like' : 'not like', `%${PART}`);
}

/** Finds the pictures of whole evaluations or activities. */
export function ofEvaluations(kinds: readonly PictureGroup[], ids: readonly number[]) {
  return queued(...kinds)
    .select(['pfad', 'fname'])
    .where('objekt_id', 'in', among(ids));
}

export function dequeue(pictures: readonly Picture[]): ManyRows {
  return {
    sql: 'DELETE FROM bilder_protokoll WHERE pfad IS ? AND fname IS ?',
    rows: pictures.map(({ pfad, fname }) => [pfad, fname]),
  };
}

/** Belongs into the transaction that deletes the records; `delBilder` then removes the files. */
export function dequeueRecords(kind: RecordPictures, ids: readonly number[]) {
  const folders = ids.map((id) => recordFolder(kind, id));
  return qb.deleteFrom('bilder_protokoll').where('pfad', 'in', among(folders));
}

function queued(...kinds: readonly PictureGroup[]) {
  const sent = kinds.flatMap(kindsOf).filter((kind) => kind !== FLOOR_PHOTOS);
  return qb.selectFrom('bilder_protokoll').where('tp', 'in', sent).orderBy('id');
}
