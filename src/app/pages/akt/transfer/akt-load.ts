import type { Signed } from '../../../components/unterschrift/upload-signature.service';
import type { Db } from '../../../services/db/db.service';
import { among, qb } from '../../../services/db/statements';
import { ELEMENTS } from '../../../services/elements/kinds';
import { bildertasksfor } from '../../../services/pictures/queue';
import type { RecordIds } from '../../../services/transfer/before/unclear-answers.service';
import { entered } from '../../../services/transfer/evaluations/as-fetched';
import { checkPictures } from '../../../services/transfer/evaluations/check-pictures';
import { FINDINGS } from '../../../services/transfer/evaluations/findings';
import { foundIds } from '../../../services/transfer/evaluations/unchanged-findings';
import { statesNow } from '../../../services/transfer/upload/edited';
import type { AktItem, Tour } from '../akt-items';
import { isAnswered } from '../task/answers';
import { CHECK_TRANSFERS } from './akt-checks';

/** What goes up with one tap, everything asked. */
export interface AktLoad {
  /** All activities: first the single ones that were ticked, then those of the tours. */
  readonly items: readonly AktItem[];
  readonly tours: readonly Tour[];
  /** PNG as a data URL, or empty. */
  readonly signatureImage: string;
}

/** The kinds of activities that have a check, and what lists call them. */
export const KINDS = ['qc', 'qs'] as const;
export const CHECK_TYPES = { qc: 'Ck', qs: 'Qs' } as const;

/** The faults and defects that were found during activities. */
export const FOUND = ['stoerungen', 'mangel'] as const;

/** How many of the ticked ones are done, a tour as one. Nothing when only parts of them are. */
export function countTicked(
  { items, tours }: Pick<AktLoad, 'items' | 'tours'>,
  done: readonly number[],
): number | undefined {
  const members = tours.map((tour) => tour.members.map(({ id }) => id));
  const single = items.slice(0, items.length - members.flat().length).map(({ id }) => id);
  const ticked = [...Array.from(new Set(single), (id) => [id]), ...members];
  const whole = ticked.filter((ids) => ids.every((id) => done.includes(id)));
  return whole.length || (done.length ? undefined : 0);
}

/** What the check of an activity is; nothing where it has none. */
export function recordOf({ typ }: AktItem) {
  const kind = KINDS.find((each) => CHECK_TYPES[each] === typ);
  return kind && CHECK_TRANSFERS[kind].record;
}

/** The checks that belong to these activities. */
export function checksOf(
  kind: (typeof KINDS)[number],
  items: readonly AktItem[],
  akts: readonly number[],
): number[] {
  const of = items.filter(({ id, typ }) => typ === CHECK_TYPES[kind] && akts.includes(id));
  return [...new Set(of.map(({ akt_ref }) => akt_ref))];
}

export async function foundDuring(
  db: Db,
  kind: (typeof FOUND)[number],
  akts: readonly number[],
): Promise<number[]> {
  const table = ELEMENTS[kind].table as 'vrk_mangel';
  const all = qb.selectFrom(table).select('id').where('akt_id', 'in', among(akts));
  return (await db.query(all)).rows.map(({ id }) => id);
}

/** All that was found during activities and in their checks. */
export async function findingsOf(
  db: Db,
  items: readonly AktItem[],
  akts: readonly number[],
): Promise<RecordIds> {
  const inChecks = KINDS.map((kind) =>
    foundIds(db, CHECK_TRANSFERS[kind].record, checksOf(kind, items, akts)),
  );
  const all: RecordIds[] = await Promise.all(inChecks);
  for (const kind of FOUND) all.push({ [kind]: await foundDuring(db, kind, akts) });
  return Object.fromEntries(
    FINDINGS.map((kind) => [kind, all.flatMap((each) => [...(each[kind] ?? [])])]),
  );
}

/** The queue ids of all photos in these activities, due or not. */
export async function taskPictures(
  db: Db,
  akts: readonly number[],
  items: readonly AktItem[],
): Promise<number[]> {
  const own = [bildertasksfor(db, 'akt', 'objekt_id', akts)];
  for (const kind of KINDS)
    own.push(checkPictures(db, CHECK_TRANSFERS[kind].record, checksOf(kind, items, akts)));
  for (const kind of FOUND) {
    const ids = await foundDuring(db, kind, akts);
    own.push(...ELEMENTS[kind].bilder.map((each) => bildertasksfor(db, each, 'lokalid', ids)));
  }
  return [...new Set((await Promise.all(own)).flat())];
}

/** What a signature stands for: the activities with all that was entered in them. */
export function signedFor(db: Db, { items, tours }: Omit<AktLoad, 'signatureImage'>): Signed {
  const all = [...new Set(items.map(({ id }) => id))];
  const activities = qb.selectFrom('vrk_aktivitaeten').where('akt_id', 'in', among(all));
  return {
    kind: 'akt',
    ids: async () => (await db.query(activities.select('akt_id'))).rows.map((row) => row.akt_id),
    async contents(akts) {
      const tasks = qb.selectFrom('vrk_tx').select('tx_id').where('akt_id', 'in', among(akts));
      const answers = qb.selectFrom('vrk_tx_questions').selectAll().where('tx_id', 'in', tasks);
      const findings = FOUND.map(async (kind) => [
        ...(await statesNow(db, kind, await foundDuring(db, kind, akts))),
      ]);
      const rows = [
        (await db.query(activities.selectAll())).rows,
        // whoever only looks at an element makes blank ones
        (await db.query(answers)).rows.filter(isAnswered),
      ];
      const checks = KINDS.map(async (kind) => [
        ...(await entered(db, CHECK_TRANSFERS[kind].record, checksOf(kind, items, akts))),
      ]);
      const notes = tours
        .filter(({ members }) => members.some(({ id }) => akts.includes(id)))
        .map(({ id, rma_besch, rma_begr, rma_userid }) => [id, rma_besch, rma_begr, rma_userid]);
      return [
        notes,
        rows,
        await Promise.all([...findings, ...checks]),
        await taskPictures(db, akts, items),
      ];
    },
  };
}
