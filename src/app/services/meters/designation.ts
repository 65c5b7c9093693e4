import type { Statement } from '../db/statements';
import { pathPart } from '../elements/path';

const BELOW = `${pathPart('energie', 'geb_id', 'gebaeude')} ||
  iif(anlage_id > 0, ${pathPart('energie', 'anlage_id', 'anlagen')}, ${pathPart('energie', 'raum_id', 'raeume')})`;

/**
 * Where a stored meter is and what it is called, such as "HQ->B1->R101->Main". Buildings are told with
 * what is in them alone.
 */
const PATH = `${pathPart('energie', 'objekt_id', 'objekte')} ||
  iif(geb_id > 0 AND (raum_id > 0 OR anlage_id > 0), ${BELOW}, '') || ifnull(e_bezeichnung, '')`;

/** Stores the path of the meters whose ids the column holds: lists go by it. */
export function setBezeichnung(column: 'id' | 'online_id', ids: readonly number[]): Statement {
  return {
    sql: `UPDATE vrk_energie SET bezeichnung2 = ${PATH}
      WHERE ${column} IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(ids)],
  };
}
