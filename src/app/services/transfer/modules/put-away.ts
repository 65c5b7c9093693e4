import type { Db } from '../../db/db.service';
import { hasRows } from '../../db/has-rows';
import { among, type BatchElement, qb } from '../../db/statements';
import { deletions } from '../../elements/deletions';
import { type ElementKind, ELEMENTS, type RecordPictures } from '../../elements/kinds';
import { withoutNotes } from '../../elements/notes';
import { WITH_OBJECT } from '../../elements/references';
import { noteHere } from '../../records/server-notes';
import { stockIsHere } from '../download/stock-rows';
import type { IdPair } from '../upload/id-pairs';

/**
 * What the server has stored is known to it from now on, also where it stays because somebody went on
 * working on it. Inventories name equipment by its server id.
 */
export function setKnown(
  kind: ElementKind,
  bilder: readonly RecordPictures[],
  pairs: readonly IdPair[],
): BatchElement[] {
  const { table } = ELEMENTS[kind];
  const ids = `(SELECT json_extract(value, '$.altID') AS alt, json_extract(value, '$.neuID') AS neu
    FROM json_each(?))`;
  const parameters = [JSON.stringify(pairs)];
  const kinds = bilder.map((each) => `'${each}'`).join();
  const counted = `UPDATE vrk_equipment_inventur_detail SET equipment_id = neu
    FROM ${ids} WHERE equipment_id = alt`;
  // the record may have been moved since
  const object = `iif(${WITH_OBJECT}, (SELECT objekt_id FROM ${table} WHERE id = alt), objekt_id)`;
  return [
    {
      sql: `UPDATE bilder_protokoll
        SET lokalid = neu, onlineid = neu, tosend = 1, objekt_id = ifnull(${object}, 0)
        FROM ${ids} WHERE lokalid = alt AND tp IN (${kinds})`,
      parameters,
    },
    { sql: `UPDATE ${table} SET online_id = neu FROM ${ids} WHERE id = alt`, parameters },
    ...(kind === 'equipment' ? [{ sql: counted, parameters }] : []),
  ];
}

/** What they have by themselves once the server has them. Their photos are there then. */
const SENT = {
  energie: { in_bearbeitung: 0 },
  equipment: { in_bearbeitung: 0, bilder: 0, bildernamen: '' },
} as const;

/** While the whole stock is here, which is to be complete, or inventories still have to count it. */
export async function staysHere(db: Db, kind: 'energie' | 'equipment'): Promise<boolean> {
  if (await stockIsHere(db, kind)) return true;
  return kind === 'equipment' && hasRows(db, 'vrk_equipment_inventur');
}

/**
 * Takes records that the server has off the device. Meters and equipment that stay are then as if they had
 * been downloaded: unlocked, and without photos.
 */
export async function putAway(
  tx: Db,
  kind: ElementKind,
  ids: readonly number[],
): Promise<BatchElement[]> {
  if ((kind !== 'energie' && kind !== 'equipment') || !(await staysHere(tx, kind)))
    return deletions(kind, ids);
  const stock = await stockIsHere(tx, kind);
  const records = qb
    .updateTable(ELEMENTS[kind].table as 'vrk_equipment')
    .where('id', 'in', among(ids));
  // from now on it tells whether somebody else changes it
  await noteHere(tx, kind, ids);
  const notes = withoutNotes(kind, ids).where('note', 'not like', 'server %');
  return [records.set(stock ? { ...SENT[kind], online: 0 } : SENT[kind]), notes];
}
