import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { setBezeichnung } from './designation';

it('names a meter by where it is', async () => {
  const db = testDatabase();
  await insert(db, 'vrk_objekte', { id: 1, kurzname: 'HQ' });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 2, bezeichnung: 'B1' });
  await insert(db, 'vrk_raumbuch', { id: 3, bezeichnung: 'R101' });
  await insert(db, 'vrk_anlagen', { id: 4, name: 'Boiler' });
  const cases = [
    [{ objekt_id: 1, geb_id: 2, raum_id: 3 }, 'HQ->B1->R101->Main'],
    [{ objekt_id: 1, geb_id: 2, anlage_id: 4 }, 'HQ->B1->Boiler->Main'],
    [{ objekt_id: 1, anlage_id: 4 }, 'HQ->Main'],
    [{ objekt_id: 1, geb_id: 2 }, 'HQ->Main'],
    [{ objekt_id: 1, geb_id: 2, raum_id: 99 }, 'HQ->B1->Main'],
    [{ objekt_id: 99 }, 'Main'],
  ] as const;
  const meters = cases.map(([place], id) => ({
    id,
    online_id: id,
    e_bezeichnung: 'Main',
    ...place,
  }));
  await insert(db, 'vrk_energie', ...meters);
  await db.query(setBezeichnung('id', [...cases.keys()]));
  const { rows } = await db.query<{ path: string }>({
    sql: 'SELECT bezeichnung2 AS path FROM vrk_energie ORDER BY id',
    parameters: [],
  });
  expect(rows.map(({ path }) => path)).toEqual(cases.map(([, path]) => path));
});
