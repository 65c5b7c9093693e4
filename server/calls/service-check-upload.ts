import type { NewRow } from '../../src/app/services/db/schema.ts';
import { now } from '../portfolio/day.ts';
import { addPackage, addedToServiceCheck } from '../portfolio/service-check.ts';
import { countProgress } from '../portfolio/service-check-answers.ts';
import type { Store } from '../store.ts';
import { type CallRequest, rowList } from './call.ts';
import { heldByOthers } from './locks.ts';
import { type DeviceRow, pick } from './master-data.ts';
import { type Pair, pair } from './pairs.ts';
import { keepPlant, keepRooms } from './rated-elements.ts';
import { keepSignature } from './signatures.ts';

/** All that a device can change in a check that it has taken over; it never got the rest. */
const CHANGES = ['cat_last', 'quest_last', 'quest_hide', 'dupname'];
const OF_A_NEW_CHECK = [
  ...CHANGES,
  'cat_lastfk',
  'quest_lastfk',
  'quest_first',
  'jein',
  'admin',
  'name',
  'begleiter',
  'objekt_id',
  'variant',
  'variantfk',
  'akt_id',
  'auditart',
  'vertragspartner',
  'bm_typ',
  'bm_user',
  'bm_festgelegt',
  'bm_gab',
  'bm_gbis',
  'bm_hoehe',
  'erstellt',
  'rb',
  'bb',
  'atemp',
  'done',
];

/** Updates the check, or makes a new one in a package of its own, whose package here nobody knows. */
function keepCheck(store: Store, check: DeviceRow): number {
  const known = Number(check['online_id']);
  if (known && store.update('vrk_audits', known, pick(check, CHANGES))) return known;
  const values = pick(check, OF_A_NEW_CHECK) as NewRow<'vrk_audits'>;
  const pakete_id = addPackage(store, values.objekt_id, values.name);
  const id = store.insert('vrk_audits', {
    ...values,
    ...addedToServiceCheck(store, values),
    pakete_id,
  });
  store.update('vrk_pakete', pakete_id, { qs: String(id) });
  return id;
}

/** What was answered before and isn't any more doesn't come, so nothing is left of the old answers. */
function keepAnswers(
  store: Store,
  table: 'vrk_audit_questions' | 'vrk_audit_questionsfk',
  auditid: number,
  answers: readonly DeviceRow[],
): void {
  store.run(`DELETE FROM ${table} WHERE auditid = ?`, auditid);
  const columns = ['questid', 'jein', 'punkte', 'bemerkung', 'nichtrelevant'];
  for (const answer of answers)
    store.insert(table, { ...pick(answer, columns), auditid, change: now() } as NewRow<
      typeof table
    >);
}

/** Questions that are hidden in a duplicate name it too, as in "12_duplikat_1000000_". */
function renameHidden(store: Store, id: number, newIds: ReadonlyMap<number, number>): void {
  const check = store.first<{ hidden: string }>(
    'SELECT quest_hide AS hidden FROM vrk_audits WHERE id = ?',
    id,
  );
  const quest_hide = check!.hidden.replace(/(?<=_duplikat_)\d+/g, (old) =>
    String(newIds.get(Number(old)) ?? old),
  );
  store.update('vrk_audits', id, { quest_hide });
}

/** Doubled categories: those that came from here keep their ids, and those that don't come are gone. */
function keepDuplicates(
  store: Store,
  aid: number,
  duplicates: readonly DeviceRow[],
  answers: readonly DeviceRow[],
): Pair[] {
  const pairs = duplicates.map((duplicate) => {
    const values = pick(duplicate, ['name', 'ref', 'quest_last']);
    const [old, made] = [Number(duplicate['id']), Number(duplicate['app'])];
    const isKnown = !made && store.update('vrk_audit_questions_dup_cat', old, values);
    const row = { ...values, aid };
    return pair('komp', old, isKnown ? old : store.insert('vrk_audit_questions_dup_cat', row));
  });
  const newIds = new Map(pairs.map(({ altID, neuID }) => [altID, Number(neuID)]));
  renameHidden(store, aid, newIds);
  store.run(
    `DELETE FROM vrk_audit_questions_dup_cat
     WHERE aid = ? AND id NOT IN (SELECT value FROM json_each(?))`,
    aid,
    [...newIds.values()],
  );
  store.run('DELETE FROM vrk_audit_questions_dup WHERE aid = ?', aid);
  for (const answer of answers) {
    const old = Number(answer['komponente']);
    // one that never came stays as it is, so that a test sees it
    const komponente = newIds.get(old) ?? old;
    const category = store.first<{ ref: number }>(
      'SELECT ref FROM vrk_audit_questions_dup_cat WHERE id = ?',
      komponente,
    );
    store.insert('vrk_audit_questions_dup', {
      ...pick(answer, ['qid', 'jein', 'punkte', 'bemerkung', 'nichtrelevant']),
      aid,
      kid: category?.ref ?? 0,
      komponente,
    } as NewRow<'vrk_audit_questions_dup'>);
  }
  return pairs;
}

export const serviceCheckUpload = {
  /**
   * Checks with all their answers. What is new here gets a new id each time it comes. What a colleague
   * has taken out stays as it is, and nothing of it is named in the reply.
   */
  uploadqs(request: CallRequest) {
    const { store, data, note } = request;
    const checks = rowList(data['au']);
    const onlineIds = checks.map((check) => Number(check['online_id']));
    const held = heldByOthers(request, 'qs', onlineIds);
    const free = checks.filter((_, index) => !held.includes(onlineIds[index]!));

    const kept = free.map((check) => {
      const old = Number(check['id']);
      const own = (list: string, column = 'aid') =>
        rowList(data[list]).filter((row) => Number(row[column]) === old);
      const id = keepCheck(store, check);
      keepAnswers(store, 'vrk_audit_questions', id, own('aq', 'auditid'));
      keepAnswers(store, 'vrk_audit_questionsfk', id, own('aqfk', 'auditid'));
      const ids = [
        ...keepPlant(store, id, own('bbq')),
        ...keepRooms(store, id, own('rbq')),
        ...keepDuplicates(store, id, own('aqk'), own('aqd')),
        pair('qs', old, id),
      ];
      countProgress(store, id);
      return { id, ids };
    });
    keepSignature(
      request,
      'qs',
      kept.map(({ id }) => id),
      data['signatureImage'],
    );
    note(`${kept.length} service checks${held.length ? `, ${held.length} refused` : ''}`);
    return { ids: kept.flatMap(({ ids }) => ids) };
  },
};
