import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import {
  type ASSESSED,
  assessmentHeaders,
} from '../../services/evaluation/checks/assessment-headers';
import { type Catalogue, readCatalogue } from '../../services/evaluation/checks/catalogue';
import { CHECKS } from '../../services/evaluation/checks/checks';
import { questionCount, readIds } from '../../services/evaluation/checks/selection';
import { begunIn, progressIn } from '../../services/evaluation/counts/counts';
import { isConfirmed, saveStatus, statusOf } from '../../services/evaluation/counts/status';
import {
  buildingTree,
  installationTree,
  objectTree,
  roomTree,
  type TreeTexts,
} from '../../services/evaluation/tree/element-tree';
import { withNoBuilding } from '../../services/evaluation/tree/nodes';
import type { TreeNode } from '../../services/evaluation/tree/tree-node';
import type { ElementCheck } from '../../services/evaluation/walk/element-check';
import type { Evaluable } from '../evaluation/opened-check';

/** What is assessed. */
type AssessedKind = (typeof ASSESSED)[number]['typ'];

/** A condition assessment as its evaluation opens it. */
export interface Assessment extends Catalogue, Evaluable {
  readonly row: Row<'vrk_zustandsbewertung'>;
  readonly typ: AssessedKind;
  /** How many of the lowest levels can't be chosen; grades begin at 1. */
  readonly ohnenull: number;
}

/** Nothing when the assessment is gone. */
export async function loadZB(db: Db, id: number): Promise<Assessment | undefined> {
  const all = qb.selectFrom('vrk_zustandsbewertung').selectAll().where('zb_id', '=', id);
  const row = (await db.query(all)).rows.at(0);
  if (!row) return undefined;
  return {
    row,
    typ: (row.zb_typ || 'objekt') as AssessedKind,
    name: row.zb_bezeichnung ?? '',
    confirmed: row.akt_id ? await isConfirmed(db, row.akt_id) : undefined,
    ohnenull: row.noten === 1 ? 1 : row.bewertungohnenull,
    ...(await readCatalogue(db, row)),
  };
}

/** Its elements are asked the questions of all categories; `katref` chooses the one shown. */
export function assessmentCheck(
  assessment: Assessment,
  texts: TreeTexts,
  katref: ElementCheck['katref'],
): ElementCheck {
  const { row, typ, categories, questions, asked } = assessment;
  const { zb_id: id, akt_id, objekt_id } = row;
  const all = questionCount(categories);
  /** Rooms and installations are chosen: they count before they are begun. */
  const chosen = typ === 'raum' || typ === 'anlage';
  return {
    typ: 'zb',
    check: id,
    jein: row.jein === 1,
    objekt_id,
    questions,
    last: `lastzb${typ}`,
    headers: assessmentHeaders(row),
    readTree: (db) => readTree(db, assessment, texts),
    katref,
    tellsEntered: true,
    progress(counts, { tech_id }) {
      const entered = begunIn(counts);
      const begun = progressIn(entered, asked);
      // one template serves many kinds of them: what was never rated there doesn't count
      const byKinds = typ === 'anlage' || (typ === 'raum' && asked.has(tech_id));
      if (!byKinds || !entered.length) return { ...begun, total: all };
      // who begins a room with the questions of another kind, which read alike, still has its own to come
      const own = typ === 'raum' && !entered.some(({ category }) => category === tech_id);
      return { ...begun, total: begun.total + (own ? asked.get(tech_id)! : 0) };
    },
    async saveStatus(tx, elements) {
      const { table, key } = CHECKS.zustandsbewertung;
      const counted = chosen ? elements : elements.filter(({ count }) => count > 0);
      await saveStatus(tx, { table, key, id, akt_id }, statusOf(counted));
    },
  };
}

/** Its elements in their places. */
export async function readTree(
  db: Db,
  { row: { objekt_id, objekt, elemente }, typ }: Assessment,
  texts: TreeTexts,
): Promise<TreeNode[]> {
  const wanted = { objekt_id, ids: readIds(elemente) };
  switch (typ) {
    case 'raum':
      return roomTree(db, wanted, texts);
    case 'anlage':
      return withNoBuilding(await installationTree(db, wanted, texts), texts.nobuilding);
    case 'gebaeude':
      return buildingTree(db, objekt_id);
    default:
      return objectTree(objekt_id, objekt ?? '');
  }
}
