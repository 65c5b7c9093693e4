import type { Db } from '../../../services/db/db.service';
import { among, qb, type Statement } from '../../../services/db/statements';
import { CHECKS } from '../../../services/evaluation/checks/checks';
import { kindsOf, sqlList, type QuestionPictures } from '../../../services/pictures/kinds';
import { findingsIn, idsOf } from '../../../services/transfer/evaluations/findings';
import { newParents } from '../../../services/transfer/modules/measure-records';
import type { ParentPair } from '../../../services/transfer/modules/module-records';
import type { IdPair } from '../../../services/transfer/upload/id-pairs';

/*
 * Doubled categories and ratings get ids of the server together with their service check. Only the
 * reply to the check names them.
 */

const { bilder, fragenbilder } = CHECKS.servicecheck;

/** What the reply calls the part that a photographed question is in. */
const PART: Partial<Record<string, QuestionPictures>> = {
  komp: 'fragenbilder',
  bew_rb: 'fragenbilderrb',
  bew_bba: 'fragenbilderab',
  bew_bbt: 'fragenbilderbb',
};

/** All at once: the new id of one can be the old one of another. */
export function photosOfParts(checks: readonly IdPair[], named: readonly ParentPair[]): Statement {
  const parts = named.flatMap(({ typ = '', altID, neuID }) =>
    PART[typ] ? [[PART[typ], Number(altID), Number(neuID)]] : [],
  );
  return {
    sql: `WITH parts AS (SELECT value ->> 0 AS kind, value ->> 1 AS alt, value ->> 2 AS neu
        FROM json_each(?))
      UPDATE bilder_protokoll SET objekt_id = checks.neu,
        onlineid = coalesce((SELECT neu FROM parts WHERE kind = tp AND alt = onlineid), onlineid),
        tosend = iif(tp IN (${sqlList(fragenbilder)}), 1, tosend)
      FROM (SELECT value ->> 'altID' AS alt, value ->> 'neuID' AS neu FROM json_each(?)) AS checks
      WHERE objekt_id = checks.alt AND tp IN (${sqlList(kindsOf(bilder))})`,
    parameters: [JSON.stringify(parts), JSON.stringify(checks)],
  };
}

/** Measures name their part by the server's id from now on; their check is still on the device. */
export async function measuresOfParts(
  tx: Db,
  checks: readonly IdPair[],
  named: readonly ParentPair[],
): Promise<void> {
  const ids = checks.map(({ altID }) => altID);
  const measures = idsOf(await findingsIn(tx, 'servicecheck', ids), 'massnahmen');
  const { rows } = await tx.query(
    qb.selectFrom('vrk_massnahmen').selectAll().where('id', 'in', among(measures)),
  );
  await tx.querybatch([
    {
      sql: 'UPDATE vrk_massnahmen SET stufe_dup = ?, bewertung_id = ? WHERE id = ?',
      rows: rows.map((row) => {
        const { stufe_dup, bewertung_id } = { ...row, ...newParents(row, named) };
        return [stufe_dup, bewertung_id, row.id];
      }),
    },
  ]);
}
