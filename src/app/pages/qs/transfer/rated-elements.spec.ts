import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { unknownRated } from './rated-elements';

it('counts each room and installation of the checks once that is not here', async () => {
  const db = testDatabase();
  await insert(db, 'vrk_raumbuch', { id: 7 });
  const rooms = [
    { aid: 1, raum_id: 7 },
    { aid: 1, raum_id: 8 },
    { aid: 2, raum_id: 8 },
    { aid: 3, raum_id: 9 },
  ];
  await insert(db, 'vrk_raum_reinigung', ...rooms);
  await insert(db, 'vrk_anlagen_teile_betrieb', { aid: 1, anlage_id: 8 }, { aid: 1, teil_id: 5 });
  expect(await unknownRated(db, [1, 2])).toBe(2);
});
