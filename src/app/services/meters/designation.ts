import type { Statement } from '../db/statements';

/** A part of the path; what isn't known adds nothing. */
const part = (table: string, name: string, column: string) =>
  `ifnull((SELECT ${name} || '->' FROM ${table} AS P WHERE P.id = vrk_energie.${column}), '')`;

const BELOW = `${part('vrk_raumbuch_gebaeude', 'bezeichnung', 'geb_id')} ||
  iif(anlage_id > 0, ${part('vrk_anlagen', 'name', 'anlage_id')}, ${part('vrk_raumbuch', 'bezeichnung', 'raum_id')})`;

/**
 * Where a stored meter is and what it is called, such as "HQ->B1->R101->Main". Buildings are told with
 * what is in them alone.
 */
const PATH = `${part('vrk_objekte', 'kurzname', 'objekt_id')} ||
  iif(geb_id > 0 AND (raum_id > 0 OR anlage_id > 0), ${BELOW}, '') || ifnull(e_bezeichnung, '')`;

/** Stores the path of the meters whose ids the column holds: lists go by it. */
export function setBezeichnung(column: 'id' | 'online_id', ids: readonly number[]): Statement {
  return {
    sql: `UPDATE vrk_energie SET bezeichnung2 = ${PATH}
      WHERE ${column} IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids)],
  };
}
