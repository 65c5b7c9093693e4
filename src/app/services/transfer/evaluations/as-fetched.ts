import { md5 } from 'js-md5';

import type { Db } from '../../db/db.service';
import { among, insertMany, qb } from '../../db/statements';
import { ELEMENTS } from '../../elements/kinds';
import type { Note } from '../../elements/notes';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { EVALUATIONS } from '../../evaluation/checks/kinds';
import { questionIds, readQuestions } from '../../evaluation/checks/selection';
import { sqlList } from '../../pictures/kinds';
import { statesNow } from '../upload/edited';
import { FINDINGS, findingsIn } from './findings';

/*
 * What an evaluation held when it came from the server is noted with it. While it holds the same, nobody
 * is asked before it is replaced.
 */

type Values = Readonly<Record<string, unknown>>;

/** For the transaction that stores them. */
export async function noteFetched(
  tx: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<void> {
  const notes = await notesNow(tx, record, ids);
  await tx.querybatch([
    qb
      .deleteFrom('lokal_notes')
      .where('kind', '=', record)
      .where('record_id', 'in', among(ids))
      .where('note', 'like', 'fetched %'),
    insertMany(
      'lokal_notes',
      [...notes].map(([record_id, note]) => ({ kind: record, record_id, note })),
    ),
  ]);
}

/** Those of the evaluations that nobody has changed since. */
export async function asFetched(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<ReadonlySet<number>> {
  const { rows } = await db.query(
    qb
      .selectFrom('lokal_notes')
      .select(['record_id', 'note'])
      .where('kind', '=', record)
      .where('record_id', 'in', among(ids)),
  );
  const now = await notesNow(db, record, ids);
  const same = rows.filter(({ record_id, note }) => now.get(record_id) === note);
  return new Set(same.map(({ record_id }) => record_id));
}

async function notesNow(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<ReadonlyMap<number, Note>> {
  const states = await entered(db, record, ids);
  return new Map([...states].map(([id, state]) => [id, `fetched ${md5(state)}`]));
}

/** What users can change in the rows of an evaluation, and what tells there where they did. */
const ENTERED = [
  'jein',
  'punkte',
  'bemerkung',
  'zbd_bemerkung',
  'bb_bemerkung',
  'bilder',
  'hide',
  'nichtrelevant',
  'value',
  'name',
  'elemente',
  'cat_first',
  'cat_last',
  'quest_first',
  'quest_last',
  'quest_hide',
  'dupname',
];
const PLACE = [
  'raum_id',
  'anlage_id',
  'teil_id',
  'gebaeude_id',
  'questid',
  'quest_id',
  'qid',
  'komponente',
  'spez_id',
];

/** What a room or an installation is asked in place of another question stands in a blank answer alone. */
const RATED: readonly string[] = [EVALUATIONS.rb.answers.table, EVALUATIONS.tb.answers.table];

/**
 * By evaluation all that was entered and found in it. Whoever only looks at an element leaves rows too:
 * they are empty, or say the same as the evaluation itself.
 */
export async function entered(
  db: Db,
  record: CheckRecord,
  ids: readonly number[],
): Promise<ReadonlyMap<number, string>> {
  const { table, key, below, fragenbilder } = CHECKS[record];
  const read = async (from: string, check: string) => {
    const sql = `SELECT * FROM ${from} WHERE ${check} IN (SELECT value FROM json_each(?))`;
    return (await db.query<Values>({ sql, parameters: [JSON.stringify(ids)] })).rows;
  };
  const checks = new Map((await read(table, key)).map((row) => [Number(row[key]), row]));
  const states = new Map(
    [...checks].map(([id, row]) => [id, [JSON.stringify(ENTERED.map((name) => row[name]))]]),
  );
  const asked = new Map(
    [...checks].map(([id, row]) => [
      id,
      questionIds(readQuestions((row['quest_last'] ?? '') as string)),
    ]),
  );
  for (const part of below)
    for (const row of await read(part.table, part.check)) {
      const id = Number(row[part.check]);
      const { cat_first, quest_first } = checks.get(id) ?? {};
      const exchanged =
        RATED.includes(part.table) && !asked.get(id)?.includes(Number(row['questid']));
      const values = ENTERED.filter((name) => {
        const value = row[name] ?? '';
        const blank = ['', '[]', name === 'punkte' ? -1 : 0, cat_first, quest_first];
        return !blank.includes(value);
      });
      // with their names: 1 point is something else than a hidden question
      if (values.length || exchanged)
        states.get(id)?.push(JSON.stringify(row, [...PLACE, ...values]));
    }

  for (const { id, fname } of await photosTaken(db, fragenbilder, 'objekt_id', ids))
    states.get(id)?.push(fname);
  const found = await findingsIn(db, record, ids);
  for (const kind of FINDINGS) {
    const own = found.filter((each) => each.kind === kind);
    const now = await recorded(
      db,
      kind,
      own.map(({ id }) => id),
    );
    for (const { id, evaluation } of own) states.get(evaluation)?.push(now.get(id) ?? '');
  }
  return new Map([...states].map(([id, parts]) => [id, parts.sort().join('\n')]));
}

/** The same for what was found. */
async function recorded(
  db: Db,
  kind: (typeof FINDINGS)[number],
  ids: readonly number[],
): Promise<ReadonlyMap<number, string>> {
  const states = new Map(await statesNow(db, kind, ids));
  for (const { id, fname } of await photosTaken(db, ELEMENTS[kind].bilder, 'lokalid', ids))
    states.set(id, `${states.get(id)} ${fname}`);
  return states;
}

/** Photos that were taken here. A record that was left in a hurry may not have counted them. */
export async function photosTaken(
  db: Db,
  kinds: readonly string[],
  column: 'lokalid' | 'objekt_id',
  ids: readonly number[],
): Promise<{ id: number; fname: string }[]> {
  const sql = `SELECT ${column} AS id, fname FROM bilder_protokoll
    WHERE tosend = 0 AND tp IN (${sqlList(kinds)})
      AND ${column} IN (SELECT value FROM json_each(?)) ORDER BY id, fname`;
  return (await db.query<{ id: number; fname: string }>({ sql, parameters: [JSON.stringify(ids)] }))
    .rows;
}
