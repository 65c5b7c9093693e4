import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../db/db.service';
import { getSpez, inRequests } from './spez';

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  const speztyp = 'anlage';
  await insert(
    db,
    'vrk_spezifikationen',
    { id: 1, speztyp, gruppe: 'B', pos: 1 },
    { id: 2, speztyp, gruppe: 'A', pos: 2 },
    { id: 3, speztyp, gruppe: 'A', pos: 1 },
  );
});

it('reads the values of installations and components apart, also in fields that are not known here yet', async () => {
  const value = { target_id: 5, spez_id: 1, value: 'Anlage' };
  await insert(db, 'vrk_spezifikation_value_bauteile', { ...value, value: 'Bauteil' });
  await insert(
    db,
    'vrk_spezifikation_value_anlagen',
    value,
    { ...value, spez_id: 2, value: '' },
    { ...value, spez_id: 3, value: null },
    { ...value, spez_id: 9, value: 'neues Feld' },
    { ...value, spez_id: 0 },
    { ...value, target_id: 6 },
  );
  expect(await getSpez(db, 'anlagen', [5])).toMatchObject([value, { value: 'neues Feld' }]);
  expect(await getSpez(db, 'teile', [5])).toMatchObject([{ value: 'Bauteil' }]);
  expect(await getSpez(db, 'anlagen', [])).toEqual([]);
  expect(await getSpez(db, 'raeume', [5])).toBeUndefined();
});

it('tells of emptied fields once the server knows the record, and of none whose values never came', async () => {
  const [made, known, bare] = [5, 6, 7];
  await insert(
    db,
    'vrk_anlagen',
    { id: made },
    { id: known, online_id: known },
    { id: bare, online_id: bare },
  );
  const emptied = { spez_id: 1, value: '' };
  await insert(
    db,
    'vrk_spezifikation_value_anlagen',
    { ...emptied, target_id: made },
    { ...emptied, target_id: known },
  );
  const told = async (...ids: number[]) =>
    (await getSpez(db, 'anlagen', ids))?.map(({ target_id }) => target_id);
  expect(await told(made, known, bare)).toEqual([known]);
  // a list would empty its fields on the server
  expect(await told(bare)).toBeUndefined();
  expect(await inRequests(db, 'anlagen', [bare, made, known])).toEqual([[made, known], [bare]]);
  expect(await inRequests(db, 'raeume', [known])).toEqual([[known]]);
});
