import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import type { BatchElement, Statement } from '../db/statements';
import { bildertasksfor } from '../pictures/queue';
import { FIRST_LOCAL_ID } from '../server/ids';

/**
 * By this number a result names its item: the server's id or, until there is one, the device's.
 */
export const numberOf = ({ id, online_id }: { readonly id: number; readonly online_id: number }) =>
  online_id || id;

/** The same in a statement on the equipment. */
export const NUMBER = sql<number>`iif(online_id, online_id, id)`;

/**
 * The queue ids of the photos of all items that the inventories name. Those that an earlier upload left
 * behind have the server's id of their item.
 */
export async function photosOfItems(db: Db, inventories: readonly number[]): Promise<number[]> {
  const named = `SELECT equipment_id AS id FROM vrk_equipment_inventur_detail
    WHERE inventur_id IN (SELECT value FROM json_each(?1))`;
  const { rows } = await db.query<{ id: number }>({
    sql: `${named} UNION SELECT id FROM vrk_equipment WHERE online_id IN (${named})`,
    parameters: [JSON.stringify(inventories)],
  });
  const ids = rows.map(({ id }) => id);
  return bildertasksfor(db, 'eqbilder', 'lokalid', ids);
}

/**
 * Counts anew how many items of their object the inventories have found, and how many not. `which` is a
 * selection of their ids, with its parameters.
 */
export function countResults(which: string, parameters: readonly unknown[]): Statement {
  const found = `(SELECT count(*) FROM vrk_equipment_inventur_detail AS D
    WHERE D.inventur_id = vrk_equipment_inventur.id AND D.vorhanden = 1)`;
  return {
    sql: `UPDATE vrk_equipment_inventur SET ok = ${found}, nok = (SELECT count(*) FROM vrk_equipment AS E
        WHERE E.objekt_id = vrk_equipment_inventur.objekt_id) - ${found}
      WHERE id IN (${which})`,
    parameters,
  };
}

/** Takes along what was counted of items that were made here and are deleted, after these are gone. */
export function deleteResults(items: readonly number[]): BatchElement[] {
  const made = JSON.stringify(items.filter((id) => id >= FIRST_LOCAL_ID));
  const results = `FROM vrk_equipment_inventur_detail
    WHERE equipment_id IN (SELECT value FROM json_each(?))`;
  return [
    {
      sql: `UPDATE vrk_equipment_inventur_detail SET vorhanden = 0
        WHERE equipment_id IN (SELECT value FROM json_each(?))`,
      parameters: [made],
    },
    countResults(`SELECT inventur_id ${results}`, [made]),
    { sql: `DELETE ${results}`, parameters: [made] },
  ];
}
