import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { type DeviceRow, pick } from './master-data.ts';
import { type Pair, pair } from './pairs.ts';

const ROOMS = {
  headers: 'vrk_raumbuch_bewertung',
  elements: 'vrk_raum_reinigung',
  answers: 'vrk_reinigung_questions',
  remark: 'bemerkung',
  root: 'rb',
} as const;
const PLANT = {
  headers: 'vrk_anlagen_bewertungen',
  elements: 'vrk_anlagen_teile_betrieb',
  answers: 'vrk_betrieb_questions',
  remark: 'bb_bemerkung',
  root: 'bb',
} as const;
type Kind = typeof ROOMS | typeof PLANT;

const PLACE = ['raum_id', 'anlage_id', 'teil_id'];
const ANSWER = ['datum', 'questid', 'jein', 'punkte', 'hfg', 'hide', 'bemerkung'];

/** Answers the id here of the evaluation that the device knows by another one. */
function headerOf(store: Store, { headers }: Kind, check: number, known?: number): number {
  const found = store.first<{ id: number }>(
    `SELECT id FROM ${headers} WHERE audit_id = ? AND id = ?`,
    check,
    known,
  );
  if (found) return found.id;
  const header = store.first(
    'SELECT id AS audit_id, objekt_id, name AS bezeichnung, substr(erstellt, 1, 10) AS datum FROM vrk_audits WHERE id = ?',
    check,
  );
  const typ = headers === PLANT.headers && { typ: 'betrieb' };
  return store.insert(headers, { ...header, ...typ } as NewRow<typeof headers>);
}

/**
 * Elements and answers as the device has them now. Evaluations themselves aren't sent: only their
 * answers name them. Answers the new ids of evaluations by the device's.
 */
function keep(
  store: Store,
  kind: Kind,
  aid: number,
  rows: readonly DeviceRow[],
): ReadonlyMap<number, number> {
  const { headers, elements, answers, remark, root } = kind;
  const sent = new Set(rows.map((row) => Number(row['bewertung_id'])));
  const newIds = new Map([...sent].map((old) => [old, headerOf(store, kind, aid, old)]));
  // one that nobody has begun has no answers, and is there all the same
  const has = store.first(
    `SELECT id FROM vrk_audits WHERE id = ? AND (${root} = 0 OR id IN (SELECT audit_id FROM ${headers}))`,
    aid,
  );
  if (!has) headerOf(store, kind, aid);

  const take = (table: Kind['elements' | 'answers']) => {
    const before = store.all<DeviceRow>(`SELECT * FROM ${table} WHERE aid = ?`, aid);
    store.run(`DELETE FROM ${table} WHERE aid = ?`, aid);
    return before;
  };
  const placeOf = (row: DeviceRow) => PLACE.map((column) => Number(row[column] ?? 0)).join();
  const before = new Map(take(elements).map((row) => [placeOf(row), row]));
  const known = new Set(take(answers).map(({ id }) => id));
  const shown = new Set<string>();
  for (const row of rows) {
    const [key, id] = [placeOf(row), Number(row['online_id'])];
    const bewertung_id = newIds.get(Number(row['bewertung_id']))!;
    const place = { ...pick(row, PLACE), aid, bewertung_id };
    if (!shown.has(key)) {
      const element = { ...before.get(key), ...place, [remark]: row['bemerkung1'] };
      store.insert(elements, element as NewRow<typeof elements>);
    }
    shown.add(key);
    const answer = { ...place, ...pick(row, ANSWER), ...(known.has(id) && { id }) };
    store.insert(answers, answer as NewRow<typeof answers>);
  }
  return newIds;
}

export const keepRooms = (store: Store, check: number, rows: readonly DeviceRow[]): Pair[] =>
  [
    ...keep(
      store,
      ROOMS,
      check,
      rows.map(({ day, ...row }) => ({ ...row, datum: day })),
    ),
  ].map(([old, id]) => pair('bew_rb', old, id));

/** Installations and components share an evaluation, which each names for itself. */
export function keepPlant(store: Store, check: number, rows: readonly DeviceRow[]): Pair[] {
  const newIds = keep(
    store,
    PLANT,
    check,
    rows.map(({ tid, ...row }) => ({ ...row, teil_id: tid })),
  );
  const named = (column: string) =>
    new Set(rows.filter((row) => Number(row[column])).map((row) => Number(row['bewertung_id'])));
  return [
    ...[...named('tid')].map((old) => pair('bew_bbt', old, newIds.get(old)!)),
    ...[...named('anlage_id')].map((old) => pair('bew_bba', old, newIds.get(old)!)),
  ];
}
