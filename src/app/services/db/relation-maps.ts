import type { ColumnName, TableName } from './schema';

/** A column that holds the id of a location record of another table. */
export type Reference = {
  [T in TableName]: { readonly table: T; readonly fieldname: ColumnName<T> };
}[TableName];

/** The columns that follow when an object gets its server id. */
export const objekteMap: readonly Reference[] = [
  { table: 'vrk_raumbuch_gebaeude', fieldname: 'objekt_id' },
  { table: 'vrk_raumbuch', fieldname: 'objekt_id' },
  { table: 'vrk_anlagen', fieldname: 'objekt_id' },
  { table: 'vrk_mangel', fieldname: 'objekt_id' },
  { table: 'vrk_stoerung', fieldname: 'objekt_id' },
  { table: 'vrk_massnahmen', fieldname: 'objekt_id' },
  { table: 'vrk_raumbuch_quickcheck', fieldname: 'objekt_id' },
  { table: 'vrk_raumbuch_quickcheck_detail', fieldname: 'objekt_id' },
  { table: 'vrk_raumbuch_questions', fieldname: 'objekt_id' },
  { table: 'vrk_zustandsbewertung', fieldname: 'objekt_id' },
  { table: 'vrk_zustandsbewertung_detail', fieldname: 'objekt_id' },
  { table: 'vrk_zustandsbewertung_questions', fieldname: 'objekt_id' },
  { table: 'vrk_energie', fieldname: 'objekt_id' },
  { table: 'vrk_equipment', fieldname: 'objekt_id' },
  { table: 'vrk_equipment_inventur', fieldname: 'objekt_id' },
  { table: 'vrk_equipment_inventur_detail', fieldname: 'objekt_id' },
];

/** The columns that follow when a floor or room gets its server id. */
export const raumeMap: readonly Reference[] = [
  { table: 'vrk_anlagen', fieldname: 'raum_id' },
  { table: 'vrk_anlagen_teile', fieldname: 'raum_id' },
  { table: 'vrk_mangel', fieldname: 'raum_id' },
  { table: 'vrk_stoerung', fieldname: 'raum_id' },
  { table: 'vrk_massnahmen', fieldname: 'raum_id' },
  { table: 'vrk_raum_reinigung', fieldname: 'raum_id' },
  { table: 'vrk_reinigung_questions', fieldname: 'raum_id' },
  { table: 'vrk_raumbuch_quickcheck_detail', fieldname: 'raum_id' },
  { table: 'vrk_raumbuch_questions', fieldname: 'raum_id' },
  { table: 'vrk_tx_questions', fieldname: 'raum_id' },
  { table: 'vrk_zustandsbewertung_detail', fieldname: 'raum_id' },
  { table: 'vrk_zustandsbewertung_questions', fieldname: 'raum_id' },
  { table: 'vrk_energie', fieldname: 'raum_id' },
  { table: 'vrk_equipment', fieldname: 'raum_id' },
  { table: 'vrk_equipment_inventur_detail', fieldname: 'raum_id' },
];

/** The columns that follow when a building gets its server id. */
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
export const anlagenMap: readonly Reference[] = [
  { table: 'vrk_raumbuch_questions', fieldname: 'anlage_id' },
  { table: 'vrk_anlagen_teile', fieldname: 'anlage_id' },
  { table: 'vrk_mangel', fieldname: 'anlage_id' },
  { table: 'vrk_stoerung', fieldname: 'anlage_id' },
  { table: 'vrk_massnahmen', fieldname: 'anlage_id' },
  { table: 'vrk_anlagen_teile_betrieb', fieldname: 'anlage_id' },
  { table: 'vrk_betrieb_questions', fieldname: 'anlage_id' },
  { table: 'vrk_raumbuch_quickcheck_detail', fieldname: 'anlage_id' },
  { table: 'vrk_tx_questions', fieldname: 'anlage_id' },
  { table: 'vrk_zustandsbewertung_detail', fieldname: 'anlage_id' },
  { table: 'vrk_zustandsbewertung_questions', fieldname: 'anlage_id' },
  { table: 'vrk_energie', fieldname: 'anlage_id' },
];

/** The columns that follow when a component gets its server id. */
export const bauteileMap: readonly Reference[] = [
  { table: 'vrk_mangel', fieldname: 'teil_id' },
  { table: 'vrk_stoerung', fieldname: 'teil_id' },
  { table: 'vrk_massnahmen', fieldname: 'teil_id' },
  { table: 'vrk_anlagen_teile_betrieb', fieldname: 'teil_id' },
  { table: 'vrk_betrieb_questions', fieldname: 'teil_id' },
  { table: 'vrk_tx_questions', fieldname: 'teil_id' },
];
