import type { Db, DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, insertMany, qb } from '../db/statements';
import type { Place } from '../places/place';
import { withoutMarks } from './marks';
import { countResults, NUMBER, numberOf } from './results';
import { type CountedItem, isIn } from './run';

export type Inventory = Pick<Row<'vrk_equipment_inventur'>, 'id' | 'objekt_id' | 'online_id'>;

export const ITEM = [
  'id',
  'online_id',
  'barcode',
  'rfid',
  'bezeichnung',
  'bezeichnung2',
  'objekt_id',
  'gebaeude_id',
  'geschoss',
  'raum_id',
] as const;

/** What rows in the place have in their columns. */
const columnsOf = ({ objekt_id, geb_id, etage_id, raum_id }: Place) => ({
  objekt_id,
  ...(geb_id && { gebaeude_id: geb_id }),
  ...(etage_id && { geschoss: etage_id }),
  ...(raum_id && { raum_id }),
});

/**
 * What should be in the place, with what is stored as found there. A strayed item that was counted there
 * is among it, wherever it belongs.
 */
export async function itemsIn(db: Db, { id }: Inventory, place: Place): Promise<CountedItem[]> {
  const here = columnsOf(place);
  const results = await db.query(
    qb
      .selectFrom('vrk_equipment_inventur_detail')
      .select(['equipment_id', 'objekt_id', 'gebaeude_id', 'geschoss', 'raum_id'])
      .where('inventur_id', '=', id)
      .where('vorhanden', '=', 1)
      .where((row) => row.and(here)),
  );
  const found = new Map(results.rows.map(({ equipment_id, ...where }) => [equipment_id, where]));
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_equipment')
      .select(ITEM)
      .where((row) => row.or([row.and(here), row(NUMBER, 'in', among([...found.keys()]))]))
      .orderBy('id'),
  );
  return rows.map((item) => {
    const where = found.get(numberOf(item));
    return { ...item, ...(isIn(item, place) ? {} : where), vorhanden: !!where };
  });
}

/** The equipment that carries one of the tags, wherever it is. */
export async function itemsWithTag(db: Db, tags: readonly string[]): Promise<CountedItem[]> {
  const { rows } = await db.query(
    qb.selectFrom('vrk_equipment').select(ITEM).where('rfid', 'in', among<string | null>(tags)),
  );
  return rows.map((item) => ({ ...item, vorhanden: false }));
}

/**
 * Stores what was counted in the place in place of what was stored there. An item has one result: an
 * earlier one elsewhere goes, unless the item was found there and is missing here. What this device
 * doesn't hold is in none of its counts, so that stays.
 */
export function saveCount(
  db: DbService,
  { id, online_id }: Inventory,
  place: Place,
  items: readonly CountedItem[],
  bearbeiter: number,
): Promise<void> {
  const results = () =>
    qb.selectFrom('vrk_equipment_inventur_detail').where('inventur_id', '=', id);
  return db.transaction(async (tx) => {
    const { rows } = await tx.query(results().selectAll());
    const before = new Map(rows.map((row) => [row.equipment_id, row]));
    const elsewhere = new Set(
      rows.filter((row) => row.vorhanden && !isIn(row, place)).map((row) => row.equipment_id),
    );
    /** What was never found says nothing: somebody else may have found it. */
    const isSaid = (item: CountedItem) => {
      const old = before.get(numberOf(item));
      return item.vorhanden || old?.vorhanden || old?.bearbeiter;
    };
    const counted = items.filter((item) => item.vorhanden || !elsewhere.has(numberOf(item)));
    const here = qb.selectFrom('vrk_equipment').select(NUMBER.as('number'));
    await tx.querybatch([
      qb
        .deleteFrom('vrk_equipment_inventur_detail')
        .where('inventur_id', '=', id)
        .where((row) =>
          row.or([
            row('equipment_id', 'in', among(counted.map(numberOf))),
            row.and([row.and(columnsOf(place)), row('equipment_id', 'in', here)]),
          ]),
        ),
      insertMany(
        'vrk_equipment_inventur_detail',
        counted.map((item) => ({
          inventur_id: id,
          online_inventur_id: online_id,
          equipment_id: numberOf(item),
          objekt_id: item.objekt_id,
          gebaeude_id: item.gebaeude_id,
          geschoss: item.geschoss,
          raum_id: item.raum_id,
          vorhanden: item.vorhanden ? 1 : 0,
          bemerkung: before.get(numberOf(item))?.bemerkung ?? '',
          bearbeiter: isSaid(item) ? bearbeiter : 0,
        })),
      ),
      countResults('?', [id]),
      withoutMarks([id]),
    ]);
  });
}

/** The names on the way to the place, as far as it has any; `all` stands for what is below the last one. */
export async function placePath(
  db: Db,
  { geb_id, etage_id, raum_id }: Place,
  object: string,
  all: string,
): Promise<string> {
  const { rows } = await db.query<{ name: string | null }>({
    sql: `SELECT bezeichnung AS name, 1 AS level FROM vrk_raumbuch_gebaeude WHERE id = ?
      UNION ALL SELECT bezeichnung, iif(geschoss, 3, 2) FROM vrk_raumbuch WHERE id IN (?, ?)
      ORDER BY level`,
    parameters: [geb_id, etage_id, raum_id],
  });
  const names = geb_id ? rows.map(({ name }) => name) : [object];
  return [...names, ...(raum_id ? [] : [all])].filter(Boolean).join(' › ');
}
