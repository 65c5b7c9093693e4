import type { Replacement } from '../answers/change-question';
import type { Frage } from '../answers/question';
import { readChoice } from '../checks/selection';

/**
 * What a service check keeps as JSON texts about its categories and their duplicates. Whatever else
 * stands in an entry goes back to the server as it came.
 */

type Asked = Pick<Frage, 'id' | 'komp'>;

/** "123", or "123_duplikat_7_" in the duplicate 7. */
const hiddenAs = ({ id, komp }: Asked) => (komp > 0 ? `${id}_duplikat_${komp}_` : `${id}`);

type HiddenEntry = number | string;

function hiddenKey(entry: HiddenEntry): string {
  const [id, , komp] = `${entry}`.split('_');
  return hiddenAs({ id: Number(id), komp: `${entry}`.includes('_dup') ? Number(komp) : -1 });
}

/** Tells which questions are switched off. */
export function readHidden(text: string | null | undefined): (asked: Asked) => boolean {
  const hidden = new Set(readChoice<readonly HiddenEntry[]>(text, []).map(hiddenKey));
  return (asked) => hidden.has(hiddenAs(asked));
}

export function withHidden(text: string | null, asked: Asked, is: boolean): string {
  const own = hiddenAs(asked);
  const others = readChoice<readonly HiddenEntry[]>(text, []).filter(
    (each) => hiddenKey(each) !== own,
  );
  return JSON.stringify(is ? [...others, own] : others);
}

interface OwnName {
  /** Category of the third level. */
  readonly kid: number | string;
  readonly name: string;
}

/** The names that categories got in this check. */
export function readNames(text: string | null | undefined): ReadonlyMap<number, string> {
  return new Map(
    readChoice<readonly OwnName[]>(text, []).map(({ kid, name }) => [Number(kid), name]),
  );
}

/** Without a name the category loses the one it has. */
export function withName(text: string | null, kid: number, name = ''): string {
  const names = readChoice<readonly OwnName[]>(text, []);
  const own = names.find((each) => Number(each.kid) === kid);
  const others = names.filter((each) => Number(each.kid) !== kid);
  return JSON.stringify(name ? [...others, { ...own, kid: own?.kid ?? kid, name }] : others);
}

/** A question of a duplicate; the server knows all of it as texts. */
interface DuplicateEntry {
  readonly qid: string;
  readonly pflicht: string;
  readonly fotopflicht: string;
  readonly question: string;
}

const entry = (id: number, pflicht = 0, fotopflicht = 0, question: string): DuplicateEntry => ({
  qid: `${id}`,
  pflicht: `${pflicht}`,
  fotopflicht: `${fotopflicht}`,
  question,
});

type DuplicateQuestion = Pick<Frage, 'id' | 'name' | 'pf' | 'fpf'>;

export function readDuplicate(text: string | null): DuplicateQuestion[] {
  return readChoice<readonly DuplicateEntry[]>(text, []).map(
    ({ qid, pflicht, fotopflicht, question }) => ({
      id: Number(qid),
      name: question,
      pf: Number(pflicht),
      fpf: Number(fotopflicht),
    }),
  );
}

export function writeDuplicate(fragen: readonly DuplicateQuestion[]): string {
  return JSON.stringify(fragen.map(({ id, pf, fpf, name }) => entry(id, pf, fpf, name)));
}

/** The list of a duplicate with another question in the place of one. */
export function exchangedInDuplicate(
  text: string | null,
  from: number,
  { id, pflicht, fotopflicht, name }: Replacement,
): string {
  const list = readChoice<readonly DuplicateEntry[]>(text, []);
  return JSON.stringify(
    list.map((each) =>
      Number(each.qid) === from ? { ...each, ...entry(id, pflicht, fotopflicht, name) } : each,
    ),
  );
}
