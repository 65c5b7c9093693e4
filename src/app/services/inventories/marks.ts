import type { Db } from '../db/db.service';
import { among, type BatchElement, insertMany, qb } from '../db/statements';
import { NOWHERE, type Place } from '../places/place';
import type { CountedItem } from './run';
import type { Inventory } from './stored-run';

/*
 * What is marked while items are counted is written at once, and goes when the count is saved or given
 * up: the system may end the app at any time, most of all while the camera is open.
 */

export function keepMarks({ id }: Inventory, place: Place, items: readonly CountedItem[]) {
  const where = {
    inventur_id: id,
    objekt_id: place.objekt_id,
    gebaeude_id: place.geb_id,
    geschoss: place.etage_id,
    raum_id: place.raum_id,
  };
  const marks = items.map((item) => ({
    ...where,
    equipment_id: item.id,
    vorhanden: item.vorhanden ? 1 : 0,
  }));
  const before = qb.deleteFrom('lokal_marks').where('inventur_id', '=', id);
  return [
    before.where('equipment_id', 'in', among(items.map((item) => item.id))),
    insertMany('lokal_marks', marks),
  ] satisfies BatchElement[];
}

export function withoutMarks(inventories: readonly number[]) {
  return qb.deleteFrom('lokal_marks').where('inventur_id', 'in', among(inventories));
}

/** The inventory whose count was cut off, 0 for none. */
export async function cutOff(db: Db): Promise<number> {
  const { rows } = await db.query(qb.selectFrom('lokal_marks').select('inventur_id').limit(1));
  return rows.at(0)?.inventur_id ?? 0;
}

/** What was marked in the count that was cut off, by the ids of the items, and where that was. */
export async function marksOf(
  db: Db,
  { id }: Inventory,
): Promise<{ place: Place; marks: ReadonlyMap<number, boolean> } | undefined> {
  const { rows } = await db.query(
    qb.selectFrom('lokal_marks').selectAll().where('inventur_id', '=', id),
  );
  const row = rows.at(0);
  if (!row) return undefined;
  const { objekt_id, gebaeude_id: geb_id, geschoss: etage_id, raum_id } = row;
  return {
    place: { ...NOWHERE, objekt_id, geb_id, etage_id, raum_id },
    marks: new Map(rows.map(({ equipment_id, vorhanden }) => [equipment_id, vorhanden === 1])),
  };
}
