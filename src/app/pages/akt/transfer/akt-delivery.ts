import { type Entries, rowOf } from '../../../platform/sqlite/records';
import type { Db } from '../../../services/db/db.service';
import type { ReplyList } from '../../../services/db/reply-list';
import { among, type ManyRows, qb } from '../../../services/db/statements';
import { withoutNotes } from '../../../services/elements/notes';
import { readChoice } from '../../../services/evaluation/checks/selection';
import { listIn } from '../../../services/lists/sent-list';
import { ACTIVITY, TASK, TOUR } from '../../../services/records/activities';
import type { Server } from '../../../services/server/call';
import { getlastID } from '../../../services/server/ids';
import type { Clash, Delivery, Stored } from '../../../services/transfer/download/delivery';
import type { Wanted } from '../../../services/transfer/download/taking';
import { readable, unknownOf } from '../../../services/transfer/evaluations/unknown';
import { CHECK_TRANSFERS } from './akt-checks';

interface Reply {
  readonly akt: Entries[];
  readonly aktrm?: Entries[] | null;
  readonly txdata?: Entries[] | null;
}

const ACTIVITIES = ACTIVITY.replyList('akt');
const TOURS = TOUR.replyList('aktrm');
const TASKS = TASK.replyList('txdata');

/**
 * Asks the server for activities with all that is needed to do them. A periodical one stands for each
 * chosen date, with its single activities on that as `parts`. Runs in `DownloadRoad.take`.
 */
export async function fetchActivities(
  server: Server,
  chosen: readonly Wanted[],
): Promise<Delivery> {
  const ids = (rows: readonly Wanted[]) => rows.map(({ id }) => id);
  const akt = ids(chosen.filter(({ parts }) => !parts));
  const rma = ids(chosen.filter(({ parts }) => parts));
  const members = chosen.flatMap(({ parts }) => parts ?? []);
  const reply = await server.call<Reply>(
    'downloadAKT',
    {},
    {
      body: { data1: akt, data2: [...new Set(rma)], data3: members },
      lists: ['akt'],
      mayLack: ['aktrm', 'txdata'],
    },
  );
  const came = new Set(numbers(reply.akt, 'akt_id'));
  const tours = new Set(came.size ? numbers(reply.aktrm, 'rma_id') : []);
  const count = akt.filter((id) => came.has(id)).length + rma.filter((id) => tours.has(id)).length;
  return {
    clashes: (db) => begun(db, [...came]),
    store: (tx, stay) => store(tx, reply, stay, count),
  };
}

/**
 * What somebody has answered here stays, with the questions that it was the answer to. The answers of
 * a check stand in the check; its activity knows how many there are, and whether it is confirmed.
 */
async function begun(db: Db, ids: readonly number[]): Promise<Clash[]> {
  const answered = qb
    .selectFrom('vrk_tx_questions as Q')
    .innerJoin('vrk_tx as T', 'T.tx_id', 'Q.tx_id')
    .select('T.akt_id')
    .where((row) =>
      row.or([
        row('txq_bt', '=', 1),
        row('txq_bilder', '>', 0),
        row('txq_bemerkung', '!=', ''),
        row('txq_value', '!=', ''),
      ]),
    );
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_aktivitaeten')
      .select(['akt_id', 'akt_name'])
      .where('akt_id', 'in', among(ids))
      .where((row) =>
        row.or([
          row('akt_id', 'in', answered),
          row('akt_reftyp', '=', 'qc').and(
            row.or([row('ctaf', '>', 0), row('akt_status', '=', 2)]),
          ),
          // its parts are confirmed one by one, and only the activity knows which
          row('akt_reftyp', '=', 'qs').and(
            row('akt_ref', 'in', qb.selectFrom('vrk_audits').select('id')),
          ),
        ]),
      ),
  );
  return rows.map(({ akt_id, akt_name }) => ({
    online_id: akt_id,
    name: akt_name ?? '',
    changed: true,
    why: 'stays',
  }));
}

async function store(
  tx: Db,
  { akt, aktrm, txdata }: Reply,
  stay: ReadonlySet<number>,
  count: number,
): Promise<Stored> {
  const taken = akt.filter(({ akt_id }) => !stay.has(Number(akt_id)));
  const ids = numbers(taken, 'akt_id');
  const tasks = (txdata ?? []).filter(({ akt_id }) => ids.includes(Number(akt_id)));
  const first = tasks.length ? await getlastID(tx, 'vrk_tx', tasks.length) : 0;
  await tx.querybatch([
    ...withoutTasks(ids),
    qb.deleteFrom('vrk_aktivitaeten').where('akt_id', 'in', among(ids)),
    insert(ACTIVITIES, taken),
    insert(
      TASKS,
      tasks.map((task, i) => ({ ...task, tx_id: first + i })),
    ),
  ]);
  // without activities a tour would have nothing to show
  for (const tour of akt.length ? (aktrm ?? []) : []) await storeTour(tx, tour);
  const unknown = await unknownInTasks(tx, ids);
  for (const each of taken) {
    const typ = each['akt_reftyp'];
    if (typ === 'qs' || typ === 'qc')
      unknown.push(...((await CHECK_TRANSFERS[typ].store(tx, each)).unknown ?? []));
  }
  return { count, pictures: [], unknown };
}

interface AskedCategory {
  readonly id: number | string;
  readonly level: number | string;
  readonly fragen?: unknown;
}

/** Elements and questions come with their names: a task lacks only what lies in categories that aren't here. */
async function unknownInTasks(tx: Db, ids: readonly number[]): Promise<string[]> {
  const tasks = qb.selectFrom('vrk_tx').select('tx_catfirst').where('akt_id', 'in', among(ids));
  const categories = (await tx.query(tasks)).rows.flatMap(({ tx_catfirst }) =>
    readable(() =>
      readChoice<readonly AskedCategory[]>(tx_catfirst, [])
        .filter(({ level }) => Number(level) > 1)
        .map(({ id, fragen }) => ({
          id: Number(id),
          questions: numbers(listIn<{ id?: unknown }>(fragen), 'id'),
        })),
    ),
  );
  const unknown = await unknownOf(tx, { vrk_categories: categories.map(({ id }) => id) });
  const lost = categories.filter(({ id }) => unknown.includes(`vrk_categories ${id}`));
  return [
    ...unknown,
    ...lost.flatMap(({ questions }) => questions.map((id) => `vrk_questions ${id}`)),
  ];
}

/** The tasks of the activities with their answers, and what is noted of the activities. */
export function withoutTasks(ids: readonly number[]) {
  const tasks = qb.selectFrom('vrk_tx').select('tx_id').where('akt_id', 'in', among(ids));
  return [
    qb.deleteFrom('vrk_tx_questions').where('tx_id', 'in', tasks),
    qb.deleteFrom('vrk_tx').where('akt_id', 'in', among(ids)),
    withoutNotes('akt', ids),
  ];
}

/** A tour is known by its start. What was entered about it stays. */
async function storeTour(tx: Db, tour: Entries): Promise<void> {
  const { rma_id, rma_startdatum, ...changes } = Object.fromEntries(
    TOURS.columns.map((column, i) => [column, rowOf(tour, TOURS.insert.values)[i]]),
  );
  const { changes: found } = await tx.query(
    qb
      .updateTable('vrk_aktrm')
      .set(changes)
      .where('rma_id', '=', Number(rma_id))
      .where('rma_startdatum', '=', String(rma_startdatum)),
  );
  if (!found) await tx.querybatch([insert(TOURS, [tour])]);
}

function insert({ insert }: ReplyList, records: readonly Entries[]): ManyRows {
  return { sql: insert.sql, rows: records.map((record) => rowOf(record, insert.values)) };
}

function numbers<Entry extends string>(
  records: readonly { readonly [entry in Entry]?: unknown }[] | null | undefined,
  entry: Entry,
): number[] {
  return (records ?? []).map((record) => Number(record[entry]));
}
