import type { Db } from '../../../../services/db/db.service';
import { TABLE_NAMES, type TableName, TABLES } from '../../../../services/db/schema';
import { qb } from '../../../../services/db/statements';

/** What stays of the modules' work, and of what they keep beside it. */
const STAYS: readonly TableName[] = [
  'bilder_protokoll',
  'vrk_druckerkonf',
  'vrk_lastids',
  'vrk_spezifikation_value_ticket',
  'vrk_ticket',
  'vrk_ticket_katalog',
];

/** What goes of the account's own data. Without the templates and scales no check could be made. */
const GOES: readonly TableName[] = [
  'vrk_appversions',
  'vrk_equipment_status',
  'vrk_spezifikation_value',
  'vrk_spezifikation_value_anlagen',
  'vrk_spezifikation_value_bauteile',
  'vrk_spezifikation_value_geb',
  'vrk_spezifikation_value_mn',
  'vrk_spezifikation_value_objekte',
  'vrk_spezifikation_value_raum',
];

/** Deletes what somebody may have entered while trying the modules. */
export async function resetDBdemo(db: Db): Promise<void> {
  const work = TABLE_NAMES.filter((table) => TABLES[table].level === 2 && !STAYS.includes(table));
  await db.querybatch([...GOES, ...work].map((table) => qb.deleteFrom(table)));
}
