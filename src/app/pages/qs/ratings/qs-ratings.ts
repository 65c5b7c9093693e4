import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import {
  categoriesIn,
  categoryIds,
  questionIds,
  readCategories,
  readQuestions,
} from '../../../services/evaluation/checks/selection';
import { countElements, progressIn } from '../../../services/evaluation/counts/counts';
import { saveStatus, statusOf } from '../../../services/evaluation/counts/status';
import {
  roomTree,
  technicalTree,
  type TreeTexts,
} from '../../../services/evaluation/tree/element-tree';
import type { ElementCheck } from '../../../services/evaluation/walk/element-check';
import type { ServiceCheck } from '../qs-check';
import { ratingHeaders } from './rating-headers';

/**
 * The parts of a service check that rate rooms, and installations with their components. What was
 * `begun` stays to be seen, also when it is out of use by now.
 */
const RATINGS = {
  rb: {
    table: 'vrk_raumbuch_bewertung',
    tree: roomTree,
    begun: (check: number) => ({
      sql: 'SELECT raum_id AS id FROM vrk_raum_reinigung WHERE aid = ?',
      parameters: [check],
    }),
    last: { last: 'lastraum' },
  },
  tb: {
    table: 'vrk_anlagen_bewertungen',
    tree: technicalTree,
    begun: (check: number) => ({
      sql: `SELECT iif(B.teil_id > 0, T.anlage_id, B.anlage_id) AS id
        FROM vrk_anlagen_teile_betrieb B LEFT JOIN vrk_anlagen_teile T ON T.id = B.teil_id
        WHERE aid = ?`,
      parameters: [check],
    }),
    last: { last: 'lasttechnik', lasttyp: 'lasttechniktyp' },
  },
} as const;

export type RatingKind = keyof typeof RATINGS;

/** Nothing when the check has no such part. */
export async function ratingOf(
  db: Db,
  typ: RatingKind,
  { row, objekt_id, akt_id }: ServiceCheck,
  texts: TreeTexts,
): Promise<ElementCheck | undefined> {
  const { tree, last, begun, ...rating } = RATINGS[typ];
  const table = rating.table as 'vrk_raumbuch_bewertung';
  const check = row.id;
  const ratings = qb.selectFrom(table).select('id').where('audit_id', '=', check).orderBy('id');
  const found = (await db.query(ratings)).rows.at(0);
  if (!found) return undefined;
  const categories = categoryIds(readCategories(row.cat_last), 3);
  return {
    typ,
    check,
    komp: found.id,
    jein: row.jein === 1,
    objekt_id,
    questions: questionIds(readQuestions(row.quest_last)),
    ...last,
    headers: ratingHeaders(typ, check, found.id),
    async readTree(tx) {
      const archived = (await tx.query<{ id: number }>(begun(check))).rows.map(({ id }) => id);
      return tree(tx, { objekt_id, categories, archived, categorised: true }, texts);
    },
    katref: ({ tech_id }) => tech_id,
    // what an element is asked stands in its answers
    progress: (counts) => progressIn(counts, new Map()),
    async saveStatus(tx, elements) {
      const totu = await countElements(tx, { typ, check });
      const owner = { table, key: 'audit_id', id: check, akt_id };
      await saveStatus(tx, owner, { ...statusOf(elements), totu });
    },
  };
}

/** What new rooms or installations can be: `cat_last` holds the categories of all parts. */
export const categoriesOf = ({ row }: ServiceCheck, typ: RatingKind): number[] =>
  categoriesIn(readCategories(row.cat_last), typ === 'rb' ? row.rb : row.bb);
