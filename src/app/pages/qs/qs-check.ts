import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { confirmPart, isPartConfirmed, type Part } from '../../services/evaluation/checks/parts';
import type { Evaluable, Opening } from '../evaluation/opened-check';

/** A service check as the page of one of its parts opens it. */
export interface ServiceCheck extends Evaluable {
  readonly row: Row<'vrk_audits'>;
  readonly objekt_id: number;
  /** 0 without an activity. */
  readonly akt_id: number;
}

/** How the pages of service checks open. The questionnaire is no part that an activity could have. */
export function serviceCheckOpening(
  part: Part | undefined,
  show: Opening<ServiceCheck>['show'],
): Opening<ServiceCheck> {
  return {
    record: 'servicecheck',
    read: (db, id) => loadQS(db, id, part),
    show,
    confirm: (db, { akt_id }, confirmed) =>
      db.transaction((tx) => confirmPart(tx, akt_id, part!, confirmed)),
  };
}

/** Nothing when the check is gone. */
export async function loadQS(db: Db, id: number, part?: Part): Promise<ServiceCheck | undefined> {
  const all = qb.selectFrom('vrk_audits').selectAll().where('id', '=', id);
  const row = (await db.query(all)).rows.at(0);
  if (!row) return undefined;
  const akt_id = row.akt_id ?? 0;
  return {
    row,
    name: row.name ?? '',
    objekt_id: row.objekt_id ?? 0,
    akt_id,
    confirmed: akt_id && part ? await isPartConfirmed(db, akt_id, part) : undefined,
  };
}
