import { addIcons } from 'ionicons';
import { statsChartOutline } from 'ionicons/icons';

import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { foundText, getColor } from '../../services/inventories/summary';
import type { EntryRow } from '../list/rows/rows';

addIcons({ statsChartOutline });

export interface InventoryRow extends EntryRow {
  readonly online_id: number;
  readonly objekt_id: number;
  /** The short name of the object. */
  readonly oname: string;
}

/** The inventories on the device, by name. */
export async function localInventories(db: Db): Promise<InventoryRow[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_equipment_inventur as I')
      // one that the account lacks is work on this device all the same
      .leftJoin('vrk_objekte as O', 'O.id', 'I.objekt_id')
      .select(['I.id', 'I.online_id', 'I.bezeichnung', 'I.objekt_id', 'I.ok', 'I.nok'])
      .select('O.kurzname as oname')
      .orderBy('I.bezeichnung'),
  );
  return rows.map(({ id, online_id, bezeichnung, objekt_id, oname, ...found }) => ({
    id,
    online_id: online_id ?? id,
    objekt_id,
    oname: oname ?? '',
    title: bezeichnung ?? '',
    lines: [{ label: 'GENERAL.FM.object', text: oname }],
    progress: { cls: getColor(found), text: foundText(found) },
    more: { icon: 'stats-chart-outline', label: 'INVENTORY.summary', named: true },
    deletes: true,
    selected: false,
  }));
}
