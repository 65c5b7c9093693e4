import type { Db } from '../db/db.service';
import type { ColumnName, Row } from '../db/schema';
import { qb, type SqlValue, type Statement } from '../db/statements';
import { pathPart } from '../elements/path';
import { converttoSQLiteDatetime, getlocalDate } from '../formats/dates';
import type { Unclear } from '../formats/numbers';
import { EQUIPMENT } from '../records/equipment';
import type { Server } from '../server/call';
import { recordByCode } from '../server/record-by-code';

const READ = ['id', 'online_id', 'bilder', 'bezeichnung2', ...EQUIPMENT.written] as const;

/** A piece of equipment as its form works on it; `id` is 0 until it is saved. */
export type Equipment = Omit<Pick<Row<'vrk_equipment'>, (typeof READ)[number]>, 'anzahl'> & {
  readonly anzahl: SqlValue | Unclear;
};

export function newEquipment(barcode: string, rfid: string, userId: number): Equipment {
  const now = converttoSQLiteDatetime(getlocalDate());
  return {
    id: 0,
    online_id: 0,
    bilder: 0,
    bezeichnung2: '',
    barcode,
    rfid,
    zustaendiger: userId,
    anzahl: '1',
    bezeichnung: '',
    hersteller: '',
    anmerkung: '',
    erstellt_von: userId,
    erstellt_am: now,
    zeitstempel: now,
    objekt_id: 0,
    gebaeude_id: 0,
    geschoss: 0,
    raum_id: 0,
  };
}

/** Nothing when there is none. Of several with the same code the one that came last. */
export async function storedEquipment(
  db: Db,
  column: 'id' | 'online_id' | 'barcode',
  value: number | string,
): Promise<Equipment | undefined> {
  const items = qb
    .selectFrom('vrk_equipment')
    .select(READ)
    .where(column, '=', value as never);
  return (await db.query(items.orderBy('id', 'desc').limit(1))).rows.at(0);
}

const NUMBERS = [
  'zustaendiger',
  'erstellt_von',
  'objekt_id',
  'gebaeude_id',
  'geschoss',
  'raum_id',
] as const;

/** The item with this code that the server has; nothing when that is another one than the wanted. */
export async function equipmentOnServer(
  server: Server,
  barcode: string | null,
  { id, rfid }: { readonly id?: number; readonly rfid?: string } = {},
): Promise<Equipment | undefined> {
  const found = await recordByCode<Equipment>(server, 'loadEq', NUMBERS, barcode, id);
  if (!found || (rfid && found.rfid !== rfid)) return undefined;
  return { ...found, bilder: 0 };
}

/** What is stored of an item that was entered by this user; it has to go up then. */
export function rowOf(item: Equipment, userId: number) {
  return {
    ...EQUIPMENT.stored(item),
    anzahl: Number(item.anzahl) || 0,
    objektlos: item.objekt_id ? 0 : 1,
    bearbeitet_von: userId,
    in_bearbeitung: 1,
  };
}

const part = (column: ColumnName<'vrk_equipment'>, place: Parameters<typeof pathPart>[2]) =>
  pathPart('equipment', column, place);

/** Where an item is and what it is called, such as "HQ->B1->R101->Beamer". */
const PATH = `iif(objekt_id, ${part('objekt_id', 'objekte')} ||
    iif(gebaeude_id, ${part('gebaeude_id', 'gebaeude')} || ${part('raum_id', 'raeume')}, ''), '') ||
  ifnull(bezeichnung, '')`;

/** Stores the paths of the items in which the column is this: lists go by them. */
export function setBezeichnung(column: 'id' | 'raum_id', id: number): Statement {
  return {
    sql: `UPDATE vrk_equipment SET bezeichnung2 = ${PATH} WHERE ${column} = ?`,
    parameters: [id],
  };
}
