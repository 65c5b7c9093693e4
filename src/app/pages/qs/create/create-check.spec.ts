import { testDatabase } from '../../../../testing/database';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { createCheck, type NewCheck, type Settings, YES_NO } from './create-check';

const NAME = "Prüfung 'Süd'";
const CHECK: NewCheck = {
  admin: 4,
  name: NAME,
  begleiter: 'Frau Voß',
  objekt_id: 3,
  vertragspartner: 2,
  auditart: 1,
  atemp: 1,
  variant: 1,
  rb: 0,
  bb: 0,
  done: '2026-07-03T00:00:00',
  bm_typ: 0,
  bm_user: 0,
  bm_festgelegt: '',
  bm_gab: '',
  bm_gbis: '',
  bm_hoehe: '',
};
const SETTINGS: Settings = {
  bewertungohnenull: 1,
  fragenkatalogvariant: 3,
  cat_lastfk: '[{"id":9}]',
  quest_lastfk: '{"9":[]}',
};
const GRADES = { variantfk: 3, stufenfk: '["grey"]', cat_lastfk: SETTINGS.cat_lastfk };

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  const template = { data: '[{"id":5}]', quest_first: '{"5":[]}', relevant_text: "nicht 'hier'" };
  await insert(
    db,
    'vrk_audittemplate',
    { ...template, id: 1, name: 'Reinigung', relevant: 1 },
    { ...template, id: 2, name: 'Mit Fragebogen', fragenkatalog: 1 },
  );
  const levels = { stufen_value: '["red"]', stufen_maxpoints: 30 };
  await insert(
    db,
    'vrk_variants_stufen',
    { ...levels, stufen_id: 1 },
    { ...levels, stufen_id: 2, stufen_maxpoints: 500 },
    { stufen_id: 3, stufen_value: '["grey"]', stufen_maxpoints: 10 },
  );
  await insert(
    db,
    'vrk_variants',
    { id: 1, name: 'Standard', maxpoints: 6, stufen_id: 1 },
    { id: 2, name: 'Prozent', maxpoints: 500, stufen_id: 2 },
    { id: 3, name: 'Noten', maxpoints: 10, stufen_id: 3, stufen_noten: 1 },
  );
});

const rows = async (table: 'vrk_audits' | 'vrk_pakete' | 'vrk_raumbuch_bewertung') =>
  (await db.query(qb.selectFrom(table).selectAll())).rows;

it.each<[string, Partial<NewCheck>, Partial<Settings>, object]>([
  ['points', {}, {}, { jein: 0, variant: '1', stufen: '["red"]', maxpoints: 6 }],
  ['percent', { variant: 2 }, {}, { maxpoints: 100 }],
  ['yes or no', { variant: YES_NO }, {}, { jein: 1, variant: '0', stufen: '[]', maxpoints: 6 }],
  ['no questionnaire', {}, {}, { variantfk: 0, cat_lastfk: '[]', stufenfk: '[]', maxpointsfk: 0 }],
  ['a questionnaire with grades', { atemp: 2 }, {}, { ...GRADES, maxpointsfk: 10 }],
  ['one with points', { atemp: 2 }, { fragenkatalogvariant: 1 }, { variantfk: 1, maxpointsfk: 6 }],
  ['one that lacks its scale', { atemp: 2 }, { fragenkatalogvariant: 8 }, { variantfk: 0 }],
])('makes a check with %s', async (_, check, settings, expected) => {
  expect(await createCheck(db, { ...CHECK, ...check }, { ...SETTINGS, ...settings })).toBe(A);
  expect(await rows('vrk_audits')).toMatchObject([expected]);
});

it('stores what was entered and chosen, in a package of its own', async () => {
  await createCheck(db, { ...CHECK, rb: 70 }, SETTINGS);
  const { admin, begleiter, objekt_id, vertragspartner, auditart, atemp } = CHECK;
  expect(await rows('vrk_audits')).toMatchObject([
    {
      ...{ admin, begleiter, objekt_id, vertragspartner, auditart, atemp },
      name: NAME,
      rb: 70,
      bb: 0,
      done: '2026-07-03',
      bm_gab: '0000-00-00',
      cat_last: '[{"id":5}]',
      quest_first: '{"5":[]}',
      quest_last: '{"5":[]}',
      quest_hide: '[]',
      relevant: 1,
      relevant_text: "nicht 'hier'",
      bewertungohnenull: 1,
      pakete_id: A,
      online_id: 0,
      erstellt: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
    },
  ]);
  expect(await rows('vrk_pakete')).toMatchObject([{ id: A, name: NAME, info: NAME, qs: `${A}` }]);
  const rooms = { id: A, audit_id: A, objekt_id, bezeichnung: NAME, totf: 0 };
  expect(await rows('vrk_raumbuch_bewertung')).toMatchObject([rooms]);
  expect((await db.query(qb.selectFrom('vrk_anlagen_bewertungen').selectAll())).rows).toEqual([]);
});

it('stores nothing where a part can not be stored', async () => {
  await db.query({ sql: 'DROP TABLE vrk_anlagen_bewertungen', parameters: [] });
  await expect(createCheck(db, { ...CHECK, rb: 70, bb: 80 }, SETTINGS)).rejects.toThrow();
  for (const table of ['vrk_audits', 'vrk_pakete', 'vrk_raumbuch_bewertung'] as const)
    expect(await rows(table)).toEqual([]);
});
