import type { Db } from '../db/db.service';
import type { ColumnName, TableName } from '../db/schema';
import { log } from '../log';

function field<T extends TableName>(table: T, column: ColumnName<T>) {
  return { table, column };
}

const FIELDS = {
  aname: field('vrk_anlagen', 'name'),
  bname: field('vrk_anlagen_teile', 'bezeichnung'),
  ahersteller: field('vrk_anlagen', 'hersteller'),
  bhersteller: field('vrk_anlagen_teile', 'hersteller'),
  atyp: field('vrk_anlagen', 'typ'),
  btyp: field('vrk_anlagen_teile', 'typ2'),
  rname: field('vrk_raumbuch', 'bezeichnung'),
  cat: field('vrk_categories', 'name'),
};

export type AutocompleteKind = keyof typeof FIELDS;

/**
 * The values that the database holds for a field and that begin with the typed text, or contain it.
 * Nothing for a short text: the suggestions on screen stay as they are.
 */
export async function getAutocomplete(
  db: Db,
  search: string | null | undefined,
  typ: AutocompleteKind,
  middlesearch = false,
): Promise<string[] | undefined> {
  if (!search?.trim() || search.length <= 2) return undefined;
  const { table, column } = FIELDS[typ];
  try {
    const { rows } = await db.query<{ value: string }>({
      sql: `SELECT DISTINCT ${column} AS value FROM ${table} WHERE ${column} LIKE ?`,
      parameters: [`${middlesearch ? '%' : ''}${search}%`],
    });
    return rows.map(({ value }) => value);
  } catch (error) {
    log('getAutocomplete', error);
    return [];
  }
}
