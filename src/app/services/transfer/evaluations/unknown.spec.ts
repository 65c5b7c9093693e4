import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../db/db.service';
import { unknownInChecks } from './unknown';

let db: DbService;

/** Of everything 7 is here. */
beforeEach(async () => {
  db = testDatabase();
  await insert(db, 'vrk_raumbuch', { id: 7 });
  await insert(db, 'vrk_anlagen', { id: 7 });
  await insert(db, 'vrk_categories', { id: 7 });
  await insert(db, 'vrk_questions', { id: 7 });
});

const categories = (...ids: number[]) =>
  JSON.stringify([{ id: 1, level: 1 }, ...ids.map((id) => ({ id: `${id}`, level: '3' }))]);
const questions = (...ids: number[]) => JSON.stringify({ 1: ids.map((id) => ({ id })), 2: null });

it('names each thing once that a check asks about and that is not here', async () => {
  const asks = { cat_first: categories(7, 8), quest_first: questions(7, 8, 9) };
  const both = ['vrk_categories 8', 'vrk_questions 8', 'vrk_questions 9'];
  await insert(db, 'vrk_raumbuch_quickcheck', {
    id: 1,
    typ: 'raum',
    elemente: '["7","8"]',
    ...asks,
  });
  await insert(db, 'vrk_raumbuch_quickcheck_detail', { quickcheck_id: 1, raum_id: 8 });
  await insert(db, 'vrk_zustandsbewertung', {
    zb_id: 1,
    zb_typ: 'anlage',
    elemente: '[8]',
    ...asks,
  });
  const asked = {
    cat_last: categories(7, 8),
    quest_last: questions(8),
    quest_lastfk: questions(9),
  };
  await insert(db, 'vrk_audits', { id: 1, ...asked }, { id: 2, ...asked });
  await insert(db, 'vrk_raum_reinigung', { aid: 1, raum_id: 8 }, { aid: 3, raum_id: 9 });
  await insert(db, 'vrk_anlagen_teile_betrieb', { aid: 2, anlage_id: 7 }, { aid: 1, teil_id: 5 });
  expect(await unknownInChecks(db, 'quickcheck', [1])).toEqual(['vrk_raumbuch 8', ...both]);
  expect(await unknownInChecks(db, 'zustandsbewertung', [1])).toEqual(['vrk_anlagen 8', ...both]);
  expect(await unknownInChecks(db, 'servicecheck', [1, 2])).toEqual(['vrk_raumbuch 8', ...both]);
});

it('a list that can not be read names nothing', async () => {
  const broken = { cat_first: '{"a":1}', quest_first: '[null]', elemente: 'Fehler' };
  await insert(db, 'vrk_raumbuch_quickcheck', { id: 1, typ: 'raum', ...broken });
  expect(await unknownInChecks(db, 'quickcheck', [1])).toEqual([]);
});
