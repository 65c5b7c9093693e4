import { listIn } from '../../lists/sent-list';

/**
 * The choices that checks and their elements carry as JSON texts. Ids in them are numbers or texts:
 * only their value counts. Whatever else stands in an entry goes back to the server as it came.
 */

export interface CategoryEntry {
  readonly id: number | string;
  /** 1 to 3. */
  readonly level: number | string;
  /** The category that it lies in. */
  readonly ref?: number | string;
  /** On the third level, how many questions it has. */
  readonly fragen?: number | string | null;
}

interface QuestionEntry {
  readonly id: number | string;
}

/** By categories of the first level. */
type Questions = Readonly<Record<string, readonly QuestionEntry[] | null>>;

/** No text at all and "null" stand for nothing chosen. Where that is a list, so is the choice. */
export function readChoice<T>(text: string | null | undefined, nothing: T): T {
  const choice = ((text && JSON.parse(text)) as T | null) || nothing;
  return (Array.isArray(nothing) && (listIn(choice) as T | undefined)) || choice;
}

export const readCategories = (text: string | null) =>
  readChoice<readonly CategoryEntry[]>(text, []);
export const readQuestions = (text: string | null): Questions => {
  const lists = Object.entries(readChoice<Questions>(text, {}));
  return Object.fromEntries(
    lists.map(([category, list]) => [category, listIn<QuestionEntry>(list) ?? null]),
  );
};
/** Ids of elements or of hidden questions. */
export const readIds = (text: string | null) =>
  unique(readChoice<readonly (number | string)[]>(text, []).map(Number));

/** The categories of all levels, or of one. */
export function categoryIds(categories: readonly CategoryEntry[], level?: number): number[] {
  const found = level ? categories.filter((each) => Number(each.level) === level) : categories;
  return unique(found.map(({ id }) => Number(id)));
}

/** A category of the first level, with all that lies in it; nothing for 0. */
export function categoriesIn(categories: readonly CategoryEntry[], root: number): number[] {
  const below = (level: number, above: readonly number[]) =>
    categoryIds(
      categories.filter(({ ref }) => above.includes(Number(ref))),
      level,
    );
  const roots = categoryIds(categories, 1).filter((id) => id === root);
  const groups = root > 0 ? below(2, [root]) : [];
  return [...roots, ...groups, ...below(3, groups)];
}

export function questionIds(questions: Questions): number[] {
  const lists = Object.values(questions);
  return unique(lists.flatMap((list) => (list ?? []).map(({ id }) => Number(id))));
}

/** How many questions the categories have. */
export function questionCount(categories: readonly CategoryEntry[]): number {
  const counts = new Map<number, number>();
  for (const { id, level, fragen } of categories)
    if (Number(level) === 3 && !counts.has(Number(id)))
      counts.set(Number(id), Math.trunc(Number(fragen)) || 0);
  return [...counts.values()].reduce((sum, count) => sum + count, 0);
}

/** The text without the categories. */
export function withoutCategory(text: string | null, ...categories: readonly number[]): string {
  return JSON.stringify(readCategories(text).filter(({ id }) => !categories.includes(Number(id))));
}

/** The text with another question in the place of one. */
export function exchanged(text: string | null, from: number, to: number): string {
  const lists = Object.entries(readQuestions(text)).map(([category, list]) => [
    category,
    list?.map((each) => (Number(each.id) === from ? { ...each, id: to } : each)) ?? null,
  ]);
  return JSON.stringify(Object.fromEntries(lists));
}

/** The text with the id, or without it. The server knows added ids as texts. */
export function withId(text: string | null, id: number, is: boolean): string {
  const others = readChoice<readonly (number | string)[]>(text, []).filter(
    (each) => Number(each) !== id,
  );
  return JSON.stringify(is ? [...others, `${id}`] : others);
}

function unique(ids: readonly number[]): number[] {
  return [...new Set(ids)];
}
