import type { Store } from '../store.ts';
import { all, measuresOf, UNANSWERED, withoutEmpty } from './checks.ts';
import { asText, list, rowsOf } from './lists.ts';

const PACKAGE = list('vrk_pakete', ['id', 'name', 'objekt_id', 'info', 'qs']);

/** Who made a check, when, and the bonus stay here. */
const CHECKS = list(
  'vrk_audits',
  [
    'id',
    'name',
    'jein',
    'cat_last',
    'quest_last',
    'quest_hide',
    'variant',
    'stufen',
    'maxpoints',
    'bewertungohnenull',
    'cta',
    'total',
    'dupname',
    'hide',
    'auditart',
    'cat_lastfk',
    'quest_lastfk',
    'stufenfk',
    'maxpointsfk',
    'relevant',
    'relevant_text',
    'relevant_color',
  ],
  asText('objekt_id', 'rb', 'bb', 'akt_id', 'variantfk'),
);

/** How many measures a doubled category has; none is an empty text here. */
const MEASURES = `coalesce(nullif((SELECT count(*) FROM vrk_massnahmen M
  WHERE M.aid = vrk_audit_questions_dup_cat.aid AND M.stufe_dup = vrk_audit_questions_dup_cat.id), 0), '')`;

/** What lies beside the packages, by its names in the reply, with the column that names the check. */
const BESIDE = {
  a_q: [all('vrk_audit_questions', { ...asText('questid'), ...UNANSWERED }, ['fail']), 'auditid'],
  a_qfk: [all('vrk_audit_questionsfk', UNANSWERED, ['fail']), 'auditid'],
  a_qdup: [
    all('vrk_audit_questions_dup', { ...asText('komponente'), ...UNANSWERED }, ['fail']),
    'aid',
  ],
  a_qdupkat: [all('vrk_audit_questions_dup_cat', { mncount: MEASURES }, ['app']), 'aid'],
} as const;

/** What lies in a package. Rated elements and their answers name their evaluation, not their check. */
const INSIDE = {
  audits: [CHECKS, 'id'],
  bb: [all('vrk_anlagen_bewertungen'), 'audit_id'],
  bbb: [all('vrk_anlagen_teile_betrieb', asText('bewertung_id'), ['aid']), 'aid'],
  bbq: [all('vrk_betrieb_questions', { tid: 'teil_id', ...UNANSWERED }, ['aid', 'teil_id']), 'aid'],
  rb: [all('vrk_raumbuch_bewertung'), 'audit_id'],
  rbb: [all('vrk_raum_reinigung', { online_id: 'id' }, ['aid', 'id']), 'aid'],
  rbq: [
    all('vrk_reinigung_questions', { ...asText('bewertung_id', 'questid'), ...UNANSWERED }, [
      'aid',
    ]),
    'aid',
  ],
} as const;

const listsOf = (store: Store, kinds: typeof BESIDE | typeof INSIDE, ids: readonly number[]) =>
  Object.fromEntries(
    Object.entries(kinds).map(([name, [each, column]]) => [name, rowsOf(store, each, column, ids)]),
  );

const idsOf = (store: Store, sql: string, id: number) =>
  store.all<{ id: number }>(sql, id).map((row) => row.id);

/** A package with some of its checks. */
const partOf = (store: Store, id: number, checks: readonly number[]) => ({
  ...withoutEmpty(listsOf(store, BESIDE, checks)),
  pakete: rowsOf(store, PACKAGE, 'id', [id]).map((row) => ({
    ...row,
    ...withoutEmpty({
      ...measuresOf(store, ['ServiceCheck', 'Reinigung', 'Anlagen'], checks),
      ...listsOf(store, INSIDE, checks),
    }),
  })),
});

export const checksIn = (store: Store, id: number): number[] =>
  idsOf(store, 'SELECT id FROM vrk_audits WHERE pakete_id = ?', id);

export const packageOf = (store: Store, id: number) => partOf(store, id, checksIn(store, id));

/** The check of an activity, in its package. */
export function serviceCheckOf(store: Store, check: number) {
  const [id] = idsOf(store, 'SELECT pakete_id AS id FROM vrk_audits WHERE id = ?', check);
  return partOf(store, id!, [check]);
}
