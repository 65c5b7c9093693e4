import type { ColumnName, TableName } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';

/** A list in a reply: the rows of one table under the names that the app expects. */
export interface List {
  readonly table: TableName;
  readonly fields: readonly string[];
  readonly select: string;
}

/** `named` holds fields whose name or content differs from the column, with their SQL expression. */
export function list<T extends TableName>(
  table: T,
  columns: readonly ColumnName<T>[],
  named: Readonly<Record<string, string>> = {},
): List {
  const selected = [
    ...columns.map((column) => `"${column}"`),
    ...Object.entries(named).map(([name, expression]) => `${expression} AS "${name}"`),
  ];
  return {
    table,
    fields: [...columns, ...Object.keys(named)],
    select: `SELECT ${selected.join()} FROM ${table}`,
  };
}

/** For `named`: nobody has promised numbers to the app, so some columns go out as texts. */
export const asText = (...columns: string[]) =>
  Object.fromEntries(columns.map((column) => [column, `CAST(${column} AS TEXT)`]));

/** A part of the path that leads to a record of the table; what isn't known adds nothing. */
export const pathTo =
  (record: TableName) =>
  (name: string, table: TableName, column: string): string =>
    `coalesce((SELECT P.${name} || '->' FROM ${table} P WHERE P.id = ${record}.${column}), '')`;

const NAMED_IDS = 'IN (SELECT value FROM json_each(?))';

/** The rows that `where` names by a list of ids. */
export const rowsOf = (store: Store, { select }: List, where: string, ids: readonly number[]) =>
  store.all(`${select} WHERE ${where} ${NAMED_IDS}`, ids);

/** All rows but those with these ids. */
export const rowsBut = (store: Store, { select }: List, ids: readonly number[]) =>
  ids.length ? store.all(`${select} WHERE id NOT ${NAMED_IDS}`, ids) : store.all(select);

/** Rooms, buildings, installations and components have the same fields in every download. */
export const PLACES = {
  raum: list('vrk_raumbuch', [
    'id',
    'objekt_id',
    'geschoss',
    'bezeichnung',
    'tech_id',
    'gebaeude',
    'kostenstelle',
    'archiviert',
    'barcode',
    'flaeche',
    'umfang',
  ]),
  geb: list('vrk_raumbuch_gebaeude', ['id', 'objekt_id', 'bezeichnung']),
  anlagen: list(
    'vrk_anlagen',
    [
      'id',
      'objekt_id',
      'name',
      'tech_id',
      'raum_id',
      'geb_id',
      'bemerkung',
      'lvpos',
      'ks',
      'anzahl',
      'jkosten',
      'hersteller',
      'typ',
      'barcode',
      'archiviert',
      'aks',
      'gew_begin',
      'gew_ende',
      'regisfacid',
      'printed',
      'standardbezeichnung',
    ],
    // An unknown year goes out as an empty text.
    { baujahr: "iif(baujahr, baujahr, '')" },
  ),
  teile: list('vrk_anlagen_teile', [
    'id',
    'anlage_id',
    'raum_id',
    'typ',
    'bezeichnung',
    'tech_id',
    'spez1',
    'spez2',
    'beschreibung',
    'baujahr',
    'anzahl',
    'hersteller',
    'typ2',
    'barcode',
    'lvpos',
    'regisfacid',
    'printed',
    'standardbezeichnung',
  ]),
};

/** Values of user-defined fields: each kind has its own names for element and field. */
export const FIELD_VALUES = {
  spezb: list('vrk_spezifikation_value_bauteile', ['id', 'value'], {
    teil_id: 'target_id',
    spez: 'spez_id',
  }),
  spezr: list('vrk_spezifikation_value_raum', ['id', 'spez_id', 'value'], {
    raum_id: 'target_id',
  }),
  speza: list('vrk_spezifikation_value_anlagen', ['id', 'target_id', 'spez_id', 'value']),
  spezgeb: list('vrk_spezifikation_value_geb', ['id', 'target_id', 'spez_id', 'value']),
  spezo: list('vrk_spezifikation_value_objekte', ['id', 'target_id', 'spez_id', 'value']),
};
