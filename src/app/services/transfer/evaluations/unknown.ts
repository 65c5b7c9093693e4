import type { Db } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import {
  categoryIds,
  questionIds,
  readCategories,
  readIds,
  readQuestions,
} from '../../evaluation/checks/selection';
import { log } from '../../log';

type Holder = 'vrk_raumbuch' | 'vrk_anlagen' | 'vrk_categories' | 'vrk_questions';

/** Ids by the table that holds what they mean. */
type Named = { readonly [table in Holder]?: readonly number[] };

/** What isn't on this device, because somebody has made it since it was filled; each once. */
export async function unknownOf(db: Db, named: Named): Promise<string[]> {
  const unknown = new Set<string>();
  for (const [table, ids] of Object.entries(named)) {
    const known = qb.selectFrom(table as 'vrk_anlagen').select('id');
    const { rows } = await db.query(known.where('id', 'in', among(ids)));
    const here = new Set(rows.map(({ id }) => id));
    for (const id of ids) if (id && !here.has(id)) unknown.add(`${table} ${id}`);
  }
  return [...unknown];
}

/** The columns of a check with its categories and questions, and the rows that name its elements. */
const CHOSEN = {
  quickcheck: {
    categories: ['cat_first'],
    questions: ['quest_first'],
    rooms: ['vrk_raumbuch_quickcheck_detail', 'quickcheck_id'],
    installations: ['vrk_raumbuch_quickcheck_detail', 'quickcheck_id'],
  },
  servicecheck: {
    categories: ['cat_last', 'cat_lastfk'],
    questions: ['quest_last', 'quest_lastfk'],
    rooms: ['vrk_raum_reinigung', 'aid'],
    installations: ['vrk_anlagen_teile_betrieb', 'aid'],
  },
  zustandsbewertung: {
    categories: ['cat_first'],
    questions: ['quest_first'],
    rooms: ['vrk_zustandsbewertung_detail', 'zb_id'],
    installations: ['vrk_zustandsbewertung_detail', 'zb_id'],
  },
} as const satisfies Record<CheckRecord, object>;

/** What the checks name so. */
export async function unknownInChecks(
  db: Db,
  record: CheckRecord,
  checks: readonly number[],
): Promise<string[]> {
  const { table, key } = CHECKS[record];
  const { categories, questions, rooms, installations } = CHOSEN[record];
  const read = async (columns: string, from: string, check: string) => {
    const sql = `SELECT ${columns} FROM ${from} WHERE ${check} IN (SELECT value FROM json_each(?))`;
    return (await db.query<Values>({ sql, parameters: [JSON.stringify(checks)] })).rows;
  };
  const rows = await read('*', table, key);
  // service checks have no such list
  const listed = (kind: string) =>
    rows
      .filter(({ typ, zb_typ }) => (typ ?? zb_typ) === kind)
      .flatMap(({ elemente }) => readable(() => readIds(elemente)));
  const inTexts = (columns: readonly string[], ids: (text: string | null) => readonly number[]) =>
    rows.flatMap((row) => columns.flatMap((column) => readable(() => ids(row[column]))));
  const beside = async (column: string, [from, check]: readonly [string, string]) =>
    (await read(column, from, check)).map((row) => Number(row[column]));
  return unknownOf(db, {
    vrk_raumbuch: [...listed('raum'), ...(await beside('raum_id', rooms))],
    vrk_anlagen: [...listed('anlage'), ...(await beside('anlage_id', installations))],
    // a root that isn't here has nothing in it that is
    vrk_categories: inTexts(categories, (text) =>
      categoryIds(readCategories(text).filter(({ level }) => Number(level) > 1)),
    ),
    vrk_questions: inTexts(questions, (text) => questionIds(readQuestions(text))),
  });
}

type Values = Readonly<Record<string, string | null>>;

/** What can't be read names nothing: no download ends for a count. */
export function readable<T>(read: () => readonly T[]): readonly T[] {
  try {
    return read();
  } catch (error) {
    log('unknown', error);
    return [];
  }
}
