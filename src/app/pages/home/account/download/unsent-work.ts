import type { Db } from '../../../../services/db/db.service';
import type { TableName } from '../../../../services/db/schema';

/** Records of the modules. They are here only until they are uploaded. */
const RECORDS: readonly TableName[] = [
  'vrk_audits',
  'vrk_stoerung',
  'vrk_mangel',
  'vrk_massnahmen',
  'vrk_raumbuch_quickcheck',
  'vrk_aktivitaeten',
  'vrk_equipment',
  'vrk_zustandsbewertung',
  'vrk_energie',
  'vrk_equipment_inventur',
  'bilder_protokoll',
  'vrk_ticket',
];

/** Places are always here: some are new, some were changed, some are out for data collection. */
const PLACES: Partial<Record<TableName, string>> = {
  vrk_objekte: 'online_id = 0 OR in_bearbeitung = 1',
  vrk_raumbuch_gebaeude: 'online_id = 0',
  vrk_raumbuch: 'online_id = 0 OR in_bearbeitung = 1',
  vrk_anlagen: 'online_id = 0 OR in_bearbeitung = 1',
  vrk_anlagen_teile: 'online_id = 0',
};

/** Is there anything on the device that the server hasn't got yet? */
export async function checkData(db: Db): Promise<boolean> {
  const conditions = [
    ...RECORDS.map((table) => `EXISTS (SELECT 1 FROM ${table})`),
    ...Object.entries(PLACES).map(
      ([table, where]) => `EXISTS (SELECT 1 FROM ${table} WHERE ${where})`,
    ),
  ];
  const { rows } = await db.query<{ found: number }>({
    sql: `SELECT ${conditions.join(' OR ')} AS found`,
    parameters: [],
  });
  return rows[0].found === 1;
}
