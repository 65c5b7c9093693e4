import { qb } from '../../src/app/services/db/statements';
import { withoutMarks } from '../../src/app/services/inventories/marks';
import { ITEM } from '../../src/app/services/inventories/stored-run';
import { insert } from '../../src/testing/rows';
import { aloneFor, db, holdAccount } from './account-page';

const ITEMS = 5000;
const INVENTORY = { id: 900, online_id: 900, objekt_id: 1 };

/** Makes this address a device with an inventory of 5,000 items, all with tags, and a reader. */
export async function prepare(url: string): Promise<void> {
  await holdAccount(url);
  localStorage.setItem('CapacitorStorage.rfidstandin', '1');
  localStorage.setItem('CapacitorStorage.userfid', '1');
  const { rows: rooms } = await db.query<{
    raum_id: number;
    geschoss: number;
    gebaeude_id: number;
  }>({
    sql: `SELECT R.id AS raum_id, R.geschoss, F.gebaeude AS gebaeude_id FROM vrk_raumbuch R
        JOIN vrk_raumbuch F ON F.id = R.geschoss WHERE R.objekt_id = 1`,
    parameters: [],
  });
  const items = Array.from({ length: ITEMS + 100 }, (_, i) => ({
    ...rooms[i % rooms.length],
    id: i + 1,
    online_id: i + 1,
    online: 0,
    // the last hundred should be elsewhere
    objekt_id: i < ITEMS ? 1 : 2,
    bezeichnung: `Stuhl ${i}`,
    barcode: `${11_700_000_000 + i}`,
    rfid: `E2${i}`,
  }));
  await insert(db, 'vrk_equipment', ...items);
  await insert(db, 'vrk_equipment_inventur', { ...INVENTORY, bezeichnung: 'Inventur' });
}

/** How long SQLite alone takes for the items that a count begins with. The last count is given up. */
export async function alone(): Promise<number> {
  await db.query(withoutMarks([INVENTORY.id]));
  const items = qb.selectFrom('vrk_equipment').select(ITEM).where('objekt_id', '=', 1);
  return aloneFor((reader) => reader.query(items.orderBy('id')));
}
