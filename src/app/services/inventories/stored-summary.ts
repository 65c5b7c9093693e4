import { sql } from 'kysely';

import type { Db } from '../db/db.service';
import { among, qb } from '../db/statements';
import { NUMBER } from './results';
import type { Inventory } from './stored-run';
import { type Summary, summaryOf } from './summary';

/** All equipment of the inventory's object, with what was found of it so far. */
export async function getsummary(db: Db, { id, objekt_id }: Inventory): Promise<Summary> {
  const found = qb
    .selectFrom('vrk_equipment_inventur_detail')
    .select('equipment_id')
    .where('inventur_id', '=', id)
    .where('vorhanden', '=', 1);
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_equipment')
      .select(['id', 'bezeichnung', 'barcode', 'gebaeude_id', 'raum_id'])
      .select(sql<number>`${NUMBER} in ${found}`.as('vorhanden'))
      .where('objekt_id', '=', objekt_id),
  );
  const gebaeude = await db.query(
    qb
      .selectFrom('vrk_raumbuch_gebaeude')
      .select(['id', 'bezeichnung'])
      .where('id', 'in', among(rows.map(({ gebaeude_id }) => gebaeude_id))),
  );
  const raeume = await db.query(
    qb
      .selectFrom('vrk_raumbuch as raum')
      .leftJoin('vrk_raumbuch as etage', 'etage.id', 'raum.geschoss')
      .select(['raum.id', 'raum.bezeichnung', 'etage.gebaeude'])
      .where('raum.id', 'in', among(rows.map(({ raum_id }) => raum_id))),
  );
  const items = rows.map((row) => ({ ...row, vorhanden: row.vorhanden === 1 }));
  return summaryOf(items, gebaeude.rows, raeume.rows);
}
