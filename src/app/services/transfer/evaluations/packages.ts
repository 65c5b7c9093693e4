import type { Entries } from '../../../platform/sqlite/records';
import type { Reply } from '../../records/entered-values';
import type { ReplyRecords } from './reply-records';

/** Packages of service checks. Lists without entries may be missing, here and in a package. */
export interface ServiceChecks {
  readonly measure_cat?: ReplyRecords;
  readonly pakete?: readonly Package[] | null;
}

interface Package {
  readonly id: number | string;
  readonly name: string | null;
  /** The ids of its checks. */
  readonly qs: string | null;
  readonly audits?: ReplyRecords;
}

/** The lists in packages and beside them. Some records don't name their check, but a rating of it. */
const LISTS = {
  audits: null,
  a_q: null,
  a_qfk: null,
  a_qdup: null,
  a_qdupkat: null,
  mn: null,
  mnspez: null,
  rb: null,
  rbb: 'rb',
  rbq: 'rb',
  bb: null,
  bbb: 'bb',
  bbq: 'bb',
} as const;

export type CheckLists = Reply & Readonly<Record<keyof typeof LISTS, readonly Entries[]>>;

/** One without checks is of no use. */
export const packagesIn = (parts: readonly ServiceChecks[]) =>
  parts.flatMap(({ pakete }) => pakete ?? []).filter(({ qs, audits }) => qs && audits?.length);

/** All that lies in the packages and beside them. What is rated and its answers name their check in `aid`. */
export function listsIn(parts: readonly ServiceChecks[]): CheckLists {
  const holders = [...parts, ...packagesIn(parts)] as unknown as readonly Reply[];
  const records = (list: string) => holders.flatMap((each) => each[list] ?? []);
  const lists = Object.entries(LISTS).map(([list, ratings]) => {
    if (!ratings) return [list, records(list)];
    const owners = new Map(records(ratings).map(({ id, audit_id }) => [Number(id), audit_id]));
    const named = records(list).map((each) => {
      const aid = owners.get(Number(each['bewertung_id'])) ?? null;
      return { ...each, aid };
    });
    return [list, named];
  });
  return Object.fromEntries(lists) as CheckLists;
}
