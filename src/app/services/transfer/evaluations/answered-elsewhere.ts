import { md5 } from 'js-md5';

import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import { among, insertMany, qb } from '../../db/statements';
import type { Note } from '../../elements/notes';
import type { Server } from '../../server/call';

/*
 * A lock is the user's, who may have the same evaluation on a second device. What its answers are on the
 * server is noted when it comes, so that no upload takes the place of newer ones without a word.
 */

/**
 * The server's call with its lists of checks, answers and elements, and the tables of the latter. Of
 * service checks it gives each package to one device only.
 */
const KINDS = {
  quickcheck: {
    func: 'downloadQC',
    checks: ['qc', 'id'],
    lists: { fragen: 'vrk_raumbuch_questions', detail: 'vrk_raumbuch_quickcheck_detail' },
    check: 'quickcheck_id',
    values: ['jein', 'punkte', 'bemerkung', 'quest_hide'],
  },
  zustandsbewertung: {
    func: 'downloadZB',
    checks: ['zb', 'zb_id'],
    lists: { zbq: 'vrk_zustandsbewertung_questions', zbd: 'vrk_zustandsbewertung_detail' },
    check: 'zb_id',
    values: ['jein', 'punkte', 'bemerkung', 'zbd_bemerkung', 'hide'],
  },
} as const;

type Kind = keyof typeof KINDS;

export const canBeElsewhere = (kind: string): kind is Kind => kind in KINDS;

/** For the transaction that stores them as they came. */
export async function noteAnswers(tx: Db, kind: Kind, ids: readonly number[]): Promise<void> {
  const here = await answersHere(tx, kind, ids);
  const notes = ids.map((record_id) => ({ kind, record_id, note: here(record_id) }));
  await tx.querybatch([
    qb
      .deleteFrom('lokal_notes')
      .where('kind', '=', kind)
      .where('record_id', 'in', among(ids))
      .where('note', 'like', 'answers %'),
    insertMany('lokal_notes', notes),
  ]);
}

/** Those that have other answers on the server than when they came from there, and than here. */
export async function answeredElsewhere(
  db: Db,
  server: Server,
  kind: Kind,
  checks: readonly { readonly id: number; readonly online_id: number }[],
): Promise<ReadonlySet<number>> {
  const ids = checks.map(({ id }) => id);
  const { rows } = await db.query(
    qb
      .selectFrom('lokal_notes')
      .select(['record_id', 'note'])
      .where('kind', '=', kind)
      .where('record_id', 'in', among(ids))
      .where('note', 'like', 'answers %'),
  );
  if (!rows.length) return new Set();
  const known = new Map(rows.map(({ record_id, note }) => [record_id, note]));
  const { func, checks: all, lists } = KINDS[kind];
  const reply = await server.call<Readonly<Record<string, readonly Entries[] | null>>>(
    func,
    {},
    { body: { data1: checks.map(({ online_id }) => online_id) } },
  );
  const [list, key] = all;
  const offered = new Set(reply[list]?.map((check) => Number(check[key])));
  const there = answersIn(
    kind,
    Object.keys(lists).flatMap((name) => reply[name] ?? []),
  );
  // they went up from here already when only the answer to that was lost
  const here = await answersHere(db, kind, ids);
  const changed = checks.filter(({ id, online_id }) => {
    const same = [known.get(id), here(id)].includes(there(online_id));
    return known.has(id) && offered.has(online_id) && !same;
  });
  return new Set(changed.map(({ id }) => id));
}

async function answersHere(db: Db, kind: Kind, ids: readonly number[]) {
  const { lists, check } = KINDS[kind];
  const rows: Entries[] = [];
  for (const table of Object.values(lists)) {
    const sql = `SELECT * FROM ${table} WHERE ${check} IN (SELECT value FROM json_each(?))`;
    rows.push(...(await db.query<Entries>({ sql, parameters: [JSON.stringify(ids)] })).rows);
  }
  return answersIn(kind, rows);
}

const PLACE = ['gebaeude_id', 'raum_id', 'anlage_id', 'quest_id'];

/** Gives a text that tells the answers of an evaluation from others. Blank ones never go up. */
function answersIn(kind: Kind, rows: readonly Entries[]): (id: number) => Note {
  const { check, values } = KINDS[kind];
  const found = new Map<number, string[]>();
  for (const row of rows) {
    const entered = values.flatMap((name) => {
      const value = `${row[name] ?? ''}`;
      const isBlank = ['', '[]', name === 'punkte' ? '-1' : '0'].includes(value);
      return isBlank ? [] : [name, value];
    });
    if (!entered.length) continue;
    const id = Number(row[check]);
    const texts = found.get(id) ?? [];
    found.set(id, texts);
    texts.push(JSON.stringify([...PLACE.map((name) => Number(row[name] ?? 0)), ...entered]));
  }
  return (id) => `answers ${md5((found.get(id) ?? []).sort().join())}`;
}
