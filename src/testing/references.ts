import type { DbService } from '../app/services/db/db.service';
import { PLACE_KINDS, PLACES } from '../app/services/elements/kinds';
import { A } from './places';
import { insert } from './rows';

/** Every column that names an object, building, room, installation or component that isn't there. */
export async function danglingReferences(db: DbService): Promise<string[]> {
  const found: string[] = [];
  for (const kind of PLACE_KINDS) {
    const { table, references, bilder } = PLACES[kind];
    const missing = async (from: string, id: string, where = 'true') => {
      const { rows } = await db.query<{ id: number }>({
        sql: `SELECT ${id} AS id FROM ${from} WHERE (${where})
          AND ${id} > 0 AND ${id} NOT IN (SELECT id FROM ${table})`,
        parameters: [],
      });
      found.push(...rows.map((row) => `${kind} ${row.id}: ${from} ${id}`));
    };
    for (const { table: from, fieldname, where, list } of references) {
      if (list)
        await missing(
          `${from}, json_each(iif(json_valid(${fieldname}), ${fieldname}, '[]')) E`,
          'CAST(E.value AS INTEGER)',
          where,
        );
      else await missing(from, fieldname, where);
    }
    const owner = 'CASE WHEN onlineid > 0 THEN onlineid ELSE lokalid END';
    const photos = bilder.map((tp) => `'${tp}'`).join();
    await missing('bilder_protokoll', owner, `tp IN (${photos})`);
  }
  return found;
}

/** Records of the other modules that name the places with the id A, in every column that can. */
export async function insertReferences(db: DbService): Promise<void> {
  const places = new Set<string>(PLACE_KINDS.map((kind) => PLACES[kind].table));
  for (const kind of PLACE_KINDS) {
    const { values, references } = PLACES[kind];
    for (const { table, fieldname, where, list } of references)
      if (!where && !list && table !== values && !places.has(table))
        await insert(db, table, { [fieldname]: A });
  }
}
