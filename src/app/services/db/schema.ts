import type { Insertable, Selectable, Updateable } from 'kysely';

import { activitiesTables } from './tables/activities.ts';
import { appTables } from './tables/app.ts';
import type { Column, ResetLevel } from './tables/columns.ts';
import { defectsTables } from './tables/defects.ts';
import { equipmentTables } from './tables/equipment.ts';
import { placesTables } from './tables/places.ts';
import { quickcheckTables } from './tables/quickcheck.ts';
import { servicecheckTables } from './tables/servicecheck.ts';

export { NO_DATE, NO_DATETIME } from './tables/columns.ts';

/** The one list of the app's tables: statements, row types and resets are all read off it. */
export const TABLES = {
  ...appTables,
  ...placesTables,
  ...defectsTables,
  ...servicecheckTables,
  ...quickcheckTables,
  ...activitiesTables,
  ...equipmentTables,
};

export type TableName = keyof typeof TABLES;

/** The tables as Kysely sees them. */
export type Schema = {
  [T in TableName]: {
    [C in keyof (typeof TABLES)[T]['columns']]: (typeof TABLES)[T]['columns'][C] extends Column<
      infer Type
    >
      ? Type
      : never;
  };
};

export type Row<T extends TableName> = Selectable<Schema[T]>;
export type NewRow<T extends TableName> = Insertable<Schema[T]>;
export type RowUpdate<T extends TableName> = Updateable<Schema[T]>;
export type ColumnName<T extends TableName> = keyof Schema[T] & string;

export const TABLE_NAMES = Object.keys(TABLES) as TableName[];

export function columnsOf<T extends TableName>(name: T): ColumnName<T>[] {
  return Object.keys(TABLES[name].columns) as ColumnName<T>[];
}

/** The column with the ids of the table's own records. */
export function keyColumn(name: TableName): string {
  const columns = Object.entries<Column<unknown>>(TABLES[name].columns);
  return columns.find(([, { sql }]) => sql.includes('PRIMARY KEY'))![0];
}

/** These three are made only where they are missing: an existing one stops a schema creation. */
const ONCE = new Set<TableName>([
  'vrk_zustandsbewertung',
  'vrk_zustandsbewertung_detail',
  'vrk_zustandsbewertung_questions',
]);

export function columnTexts(name: TableName): string {
  const columns = Object.entries<Column<unknown>>(TABLES[name].columns);
  return columns.map(([column, { sql }]) => `"${column}" ${sql}`.trim()).join(', ');
}

export function createStatement(name: TableName): string {
  return `CREATE TABLE ${ONCE.has(name) ? '' : 'IF NOT EXISTS '}${name} (${columnTexts(name)})`;
}

/** By what single records are found among many thousands. */
const SEARCHED: { readonly [T in TableName]?: readonly ColumnName<T>[] } = {
  vrk_anlagen: ['barcode'],
  vrk_anlagen_teile: ['barcode', 'anlage_id'],
  vrk_spezifikation_value_anlagen: ['target_id'],
  vrk_spezifikation_value_bauteile: ['target_id'],
  vrk_spezifikation_value_raum: ['target_id'],
};

/** They go with their tables. */
export const INDEXES = Object.entries(SEARCHED).flatMap(([table, columns]) =>
  columns.map((column) => {
    const name = `${table}_by_${column}`;
    return { name, sql: `CREATE INDEX IF NOT EXISTS ${name} ON ${table} (${column})` };
  }),
);

/** The tables that a reset of this level drops: its own and those of the levels below. */
export function tablesOfReset(level: Exclude<ResetLevel, 0>): TableName[] {
  return TABLE_NAMES.filter((name) => TABLES[name].level > 0 && TABLES[name].level <= level);
}
