import type { ColumnName, TableName } from './schema';

/** A column that holds the id of a location record of another table. */
export type Reference = {
  [T in TableName]: { readonly table: T; readonly fieldname: ColumnName<T> };
}[TableName];

type TableWith<Column extends string> = {
  [T in TableName]: Column extends ColumnName<T> ? T : never;
}[TableName];

function references<Column extends string>(
  fieldname: Column,
  ...tables: TableWith<Column>[]
): readonly Reference[] {
  return tables.map((table) => ({ table, fieldname }) as unknown as Reference);
}

/** The columns that follow when an object gets its server id. */
export const objekteMap = references(
  'objekt_id',
  'vrk_raumbuch_gebaeude',
  'vrk_raumbuch',
  'vrk_anlagen',
  'vrk_mangel',
  'vrk_stoerung',
  'vrk_massnahmen',
  'vrk_raumbuch_quickcheck',
  'vrk_raumbuch_quickcheck_detail',
  'vrk_raumbuch_questions',
  'vrk_zustandsbewertung',
  'vrk_zustandsbewertung_detail',
  'vrk_zustandsbewertung_questions',
  'vrk_energie',
  'vrk_equipment',
  'vrk_equipment_inventur',
  'vrk_equipment_inventur_detail',
);

/** The columns that follow when a floor or room gets its server id. */
export const raumeMap = references(
  'raum_id',
  'vrk_anlagen',
  'vrk_anlagen_teile',
  'vrk_mangel',
  'vrk_stoerung',
  'vrk_massnahmen',
  'vrk_raum_reinigung',
  'vrk_reinigung_questions',
  'vrk_raumbuch_quickcheck_detail',
  'vrk_raumbuch_questions',
  'vrk_tx_questions',
  'vrk_zustandsbewertung_detail',
  'vrk_zustandsbewertung_questions',
  'vrk_energie',
  'vrk_equipment',
  'vrk_equipment_inventur_detail',
);

/** The columns that follow when a building gets its server id; three names for one thing. */
export const gebaeudeMap: readonly Reference[] = [
  { table: 'vrk_anlagen', fieldname: 'geb_id' },
  { table: 'vrk_raumbuch', fieldname: 'gebaeude' },
  { table: 'vrk_raumbuch_quickcheck_detail', fieldname: 'gebaeude_id' },
  { table: 'vrk_zustandsbewertung_detail', fieldname: 'gebaeude_id' },
  { table: 'vrk_zustandsbewertung_questions', fieldname: 'gebaeude_id' },
  { table: 'vrk_massnahmen', fieldname: 'gebaeude_id' },
  { table: 'vrk_energie', fieldname: 'geb_id' },
  { table: 'vrk_equipment', fieldname: 'gebaeude_id' },
  { table: 'vrk_equipment_inventur_detail', fieldname: 'gebaeude_id' },
];

/** The columns that follow when an installation gets its server id. */
export const anlagenMap = references(
  'anlage_id',
  'vrk_raumbuch_questions',
  'vrk_anlagen_teile',
  'vrk_mangel',
  'vrk_stoerung',
  'vrk_massnahmen',
  'vrk_anlagen_teile_betrieb',
  'vrk_betrieb_questions',
  'vrk_raumbuch_quickcheck_detail',
  'vrk_tx_questions',
  'vrk_zustandsbewertung_detail',
  'vrk_zustandsbewertung_questions',
  'vrk_energie',
);

/** The columns that follow when a component gets its server id. */
export const bauteileMap = references(
  'teil_id',
  'vrk_mangel',
  'vrk_stoerung',
  'vrk_massnahmen',
  'vrk_anlagen_teile_betrieb',
  'vrk_betrieb_questions',
  'vrk_tx_questions',
);
