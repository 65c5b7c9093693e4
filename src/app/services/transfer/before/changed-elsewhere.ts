import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { insertMany } from '../../db/statements';
import { type ElementKind, ELEMENTS, type SentKind } from '../../elements/kinds';
import { valuesOf, withoutValues } from '../../elements/spez';
import {
  type Entered,
  enteredHere,
  enteredIn,
  inOneForm,
  isOwnField,
  type Reply,
  type Source,
  type SourceKind,
  SOURCES,
} from '../../records/entered-values';
import { knownOf } from '../../records/server-notes';
import type { Server } from '../../server/call';
import { asFetched } from '../evaluations/as-fetched';
import { listsIn, type ServiceChecks } from '../evaluations/packages';

/** The row of a record that the server knows, with what names it. */
export interface KnownRecord {
  readonly kind: SentKind;
  readonly id: number;
  readonly online_id: number;
}

/** A field that somebody else, or the user on a second device, has given another value on the server. */
export interface Difference {
  readonly field: string;
  readonly here: string;
  readonly there: string;
}

/** What goes up would take the place of something that was entered elsewhere. */
export interface Changed extends KnownRecord {
  readonly differences: readonly Difference[];
  /** All that the server has sent of it, by entry or as "value 12". */
  readonly sent: Entries;
}

/** One that others have changed meanwhile or, without `differences`, may have. */
export type Unguarded = KnownRecord & Partial<Changed>;

export interface Compared {
  readonly open: readonly Unguarded[];
  /** Why an answer is missing. */
  readonly failure?: unknown;
}

/** Somebody waits for his upload (ms). An evaluation with all its answers may take the server longer. */
export const SOON = 20_000;

/** Asks for records of a kind that has a call for it, and compares them. */
export async function changedElsewhere(
  db: Db,
  server: Server,
  kind: SourceKind,
  rows: readonly KnownRecord[],
): Promise<readonly Unguarded[]> {
  if (kind === 'servicecheck') return inPackages(db, server, rows);
  const { func, params = {}, body, records, lists }: Source = SOURCES[kind];
  const data1 = rows.map(({ online_id }) => online_id);
  const mayLack = Object.keys(lists).filter((list) => list !== records[0]);
  const options = {
    body: { data1, ...body },
    ...(hasFields(kind) && { patience: SOON }),
    lists: [records[0]],
    mayLack,
  };
  return compare(db, kind, rows, await server.call<Reply>(func!, params, options));
}

/**
 * They come in packages. A server may not tell of those of activities: only where nothing was entered here does
 * that leave a question, as then an upload can do nothing but harm.
 */
async function inPackages(
  db: Db,
  server: Server,
  checks: readonly (KnownRecord & { readonly pakete_id?: number })[],
): Promise<readonly Unguarded[]> {
  const data = [...new Set(checks.map(({ pakete_id = 0 }) => pakete_id))];
  const reply = await server.call<unknown>('downloadPakete', {}, { body: { data } });
  if (reply && !Array.isArray(reply)) throw new Error('downloadPakete');
  const lists = listsIn((reply || []) as ServiceChecks[]);
  const changed = await compare(db, 'servicecheck', checks, lists);
  const ids = checks.map(({ id }) => id);
  const same = await asFetched(db, 'servicecheck', ids);
  const told = new Set(lists.audits.map(({ id }) => Number(id)));
  return [...changed, ...checks.filter((each) => same.has(each.id) && !told.has(each.online_id))];
}

/** What somebody else works on, or what is gone, the reply leaves out: it isn't compared. */
export async function compare(
  db: Db,
  kind: SourceKind,
  rows: readonly KnownRecord[],
  reply: Reply,
): Promise<readonly Changed[]> {
  const ids = rows.map(({ id }) => id);
  const [known, here] = [await knownOf(db, kind, ids), await enteredHere(db, kind, ids)];
  const there = enteredIn(kind, 'there', reply);
  const same = (entered: Entered) => inOneForm(kind, entered);
  const { records, keepsLess, renamed }: Source = SOURCES[kind];
  const without = Object.fromEntries(renamed?.map((list) => [list, []]) ?? []);
  const withSameIds = renamed ? enteredIn(kind, 'there', { ...reply, ...without }) : there;
  const [list, key] = records;
  const offered = new Map(reply[list]?.map((each) => [Number(each[key]), each]));
  // without any value here none goes up, and the server keeps its own
  const keep = hasFields(kind) ? await withoutValues(db, kind, ids) : new Set();
  return rows
    .filter(({ id, online_id }) => offered.has(online_id) && known.has(id))
    .map((row) => {
      const states = known.get(row.id)!.map(same);
      // of several, one went up without an answer
      const told = states.length > 1 ? withSameIds : there;
      const [theirs, own] = [told(row.online_id), here(row.id)];
      const all = differences(same(theirs), same(own), states, keepsLess);
      const counting = all.filter(({ field }) => !keep.has(row.id) || isOwnField(field));
      const sent = { ...theirs, ...offered.get(row.online_id) };
      return { ...row, differences: counting.map((each) => asTyped(each, own, theirs)), sent };
    })
    .filter((row) => row.differences.length);
}

/** Of a number in a user-defined field only who typed it knows what it means: "1.500" can be more than 1.5. */
function asTyped(difference: Difference, own: Entered, theirs: Entered): Difference {
  const { field, here, there } = difference;
  if (isOwnField(field)) return difference;
  const typed = (text: string, entered: Entered) => (isNumber(text) ? entered[field] : text);
  return { field, here: typed(here, own), there: typed(there, theirs) };
}

const isNumber = (text: string) => /^-?\d+(?:\.\d+)?$/.test(text);

/**
 * For a record that is to take the place of what others have entered. A server may keep a value that it isn't
 * told to forget, and the user would be asked each time.
 */
export async function emptyThere(db: Db, { kind, id, differences = [] }: Unguarded): Promise<void> {
  if (!hasFields(kind)) return;
  const emptied = differences.filter(({ field, here }) => !isOwnField(field) && !here);
  const values = emptied.map(({ field }) => ({
    target_id: id,
    spez_id: Number(field.split(' ')[1]),
    value: '',
  }));
  await db.querybatch([insertMany(valuesOf(kind), values)]);
}

/** Answers of checks are no fields of theirs. */
const hasFields = (kind: SentKind): kind is ElementKind & SentKind =>
  kind in ELEMENTS && kind !== 'zustandsbewertung';

/**
 * The server has one of the states that are known here, or somebody else has changed the one that it is
 * nearest to. What is the same here isn't lost.
 */
function differences(
  there: Entered,
  here: Entered,
  states: readonly Entered[],
  keepsLess = false,
): Difference[] {
  const known = keepsLess ? [] : states.flatMap((state) => Object.keys(state));
  const emptied = known.filter((name) => !isOwnField(name));
  const fields = [...new Set([...Object.keys(there), ...emptied])];
  const changed = states.map((state) =>
    fields.filter((field) => {
      const [now, before] = [there[field] ?? '', state[field] ?? ''];
      // a field that was emptied here may keep its value there
      const kept = !before && !isOwnField(field) && states.some((each) => each[field] === now);
      return now !== before && !kept;
    }),
  );
  const [least = []] = changed.sort((a, b) => a.length - b.length);
  return least
    .map((field) => ({ field, here: here[field] ?? '', there: there[field] ?? '' }))
    .filter((each) => each.here !== each.there);
}
