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

/** The parts of a service check that rate rooms, and installations with their components. */
const RATINGS = {
  rb: {
    table: 'vrk_raumbuch_bewertung',
    tree: roomTree,
    last: { last: 'lastraum' },
  },
  tb: {
    table: 'vrk_anlagen_bewertungen',
    tree: technicalTree,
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
  const { tree, last, ...rating } = RATINGS[typ];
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
    readTree: (tx) => tree(tx, { objekt_id, categories, categorised: true }, texts),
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
