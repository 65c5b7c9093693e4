import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { type Catalogue, readCatalogue } from '../../services/evaluation/checks/catalogue';
import { CHECKS } from '../../services/evaluation/checks/checks';
import { elementColumn, quickCheckHeaders } from '../../services/evaluation/checks/headers';
import {
  categoryIds,
  questionCount,
  readCategories,
  readIds,
} from '../../services/evaluation/checks/selection';
import { type AnswerCount, begunIn, progressIn } from '../../services/evaluation/counts/counts';
import { isConfirmed, saveStatus, statusOf } from '../../services/evaluation/counts/status';
import {
  installationTree,
  roomTree,
  type TreeTexts,
} from '../../services/evaluation/tree/element-tree';
import { withNoBuilding } from '../../services/evaluation/tree/nodes';
import type { TreeNode } from '../../services/evaluation/tree/tree-node';
import type { ElementCheck } from '../../services/evaluation/walk/element-check';

/** A quick check as its evaluation opens it. */
export interface QuickCheck extends Catalogue {
  readonly row: Row<'vrk_raumbuch_quickcheck'>;
  readonly name: string;
  readonly objekt_id: number;
  /** 0 without an activity. */
  readonly akt_id: number;
  /** Whether that is confirmed. */
  readonly confirmed?: boolean;
  /** Size of its random sample, 0 for all elements. */
  readonly maxanzahl: number;
  /** By element the number of its questions, where it lacks some of the check's categories. */
  readonly own: Map<number, number>;
}

/** Nothing when the check is gone. */
export async function loadQC(db: Db, id: number): Promise<QuickCheck | undefined> {
  const all = qb.selectFrom('vrk_raumbuch_quickcheck').selectAll().where('id', '=', id);
  const row = (await db.query(all)).rows.at(0);
  if (!row) return undefined;
  return {
    row,
    name: row.bezeichnung ?? '',
    objekt_id: row.objekt_id ?? 0,
    akt_id: row.akt_id ?? 0,
    confirmed: row.akt_id ? await isConfirmed(db, row.akt_id) : undefined,
    maxanzahl: row.maxanzahl ?? 0,
    ...(await readCatalogue(db, row)),
    own: row.special ? new Map() : await ownCounts(db, row),
  };
}

/** The check whose elements are asked the questions of their own category. */
export function specialCheck(check: QuickCheck, texts: TreeTexts): ElementCheck {
  const { row, categories, asked, maxanzahl } = check;
  const headers = quickCheckHeaders(row);
  return {
    ...common(check),
    typ: 'qc',
    // nothing else tells the server which elements are in the sample
    headers: maxanzahl ? { ...headers, remove: undefined } : headers,
    async readTree(db) {
      const chosen = maxanzahl
        ? { ids: readIds(row.elemente) }
        : { categories: categoryIds(categories, 3), archived: await begunElements(db, row) };
      return readTree(db, check, { ...chosen, categorised: true }, texts);
    },
    katref: ({ tech_id }) => tech_id,
    async saveStatus(tx, elements) {
      const begun = elements.filter(({ total }) => total > 0);
      // a sample is done when all that was drawn is
      const drawn = elements.map((each) => ({
        ...each,
        total: each.total || (asked.get(each.tech_id) ?? 0),
      }));
      await saveStatus(tx, ownerOf(check), statusOf(maxanzahl ? drawn : begun));
    },
  };
}

/** The check whose elements are asked the questions of all categories; `katref` chooses the one shown. */
export function normalCheck(
  check: QuickCheck,
  texts: TreeTexts,
  katref: ElementCheck['katref'],
): ElementCheck {
  const { row, categories, asked, own } = check;
  return {
    ...common(check),
    typ: 'qcn',
    tellsEntered: true,
    progress: (counts) => progressIn(begunIn(counts), asked),
    // they stay: a category that was taken off an element doesn't come back
    headers: { ...quickCheckHeaders(row), remove: undefined },
    readTree: (db) => readTree(db, check, { ids: readIds(row.elemente) }, texts),
    katref,
    async saveStatus(tx, elements) {
      const all = questionCount(categories);
      const whole = elements.map((each) => ({ ...each, total: own.get(each.id) ?? all }));
      await saveStatus(tx, ownerOf(check), statusOf(whole));
    },
  };
}

function common({ row, objekt_id, questions, asked }: QuickCheck) {
  return {
    check: row.id,
    objekt_id,
    questions,
    progress: (counts: readonly AnswerCount[]) => progressIn(counts, asked),
    last: `lastqc${row.typ}`,
    headers: quickCheckHeaders(row),
  };
}

/** What was answered stays to be seen, also when its room is out of use by now. */
async function begunElements(db: Db, row: Row<'vrk_raumbuch_quickcheck'>): Promise<number[]> {
  const headers = qb
    .selectFrom('vrk_raumbuch_quickcheck_detail')
    .select(`${elementColumn(row)} as id`)
    .where('quickcheck_id', '=', row.id);
  return (await db.query(headers)).rows.map(({ id }) => id);
}

/** What elements have that differ from the check: categories were taken off them. */
async function ownCounts(
  db: Db,
  row: Row<'vrk_raumbuch_quickcheck'>,
): Promise<Map<number, number>> {
  const headers = qb
    .selectFrom('vrk_raumbuch_quickcheck_detail')
    .select([`${elementColumn(row)} as id`, 'cat_last'])
    .where('quickcheck_id', '=', row.id)
    .where('cat_last', 'not in', ['', row.cat_first]);
  const { rows } = await db.query(headers);
  return new Map(rows.map(({ id, cat_last }) => [id, questionCount(readCategories(cat_last))]));
}

function ownerOf({ row: { id }, akt_id }: QuickCheck) {
  const { table, key } = CHECKS.quickcheck;
  return { table, key, id, akt_id };
}

async function readTree(
  db: Db,
  { row, objekt_id, maxanzahl }: QuickCheck,
  chosen: object,
  texts: TreeTexts,
): Promise<TreeNode[]> {
  const isRoom = elementColumn(row) === 'raum_id';
  const nodes = await (isRoom ? roomTree : installationTree)(db, { objekt_id, ...chosen }, texts);
  return isRoom || maxanzahl ? nodes : withNoBuilding(nodes, texts.nobuilding);
}
