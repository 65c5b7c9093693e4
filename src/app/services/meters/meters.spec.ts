import { testDatabase } from '../../../testing/database';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import type { DbService } from '../db/db.service';
import { type Meter, saveMeter, storedMeter } from './meters';

let db: DbService;
beforeEach(() => (db = testDatabase()));

const NEW = { id: 0, online_id: 0, barcode: '17', e_faktor: '' } as Meter;
const place = { objekt_id: 1, geb_id: 2, raum_id: 3, anlage_id: 4, tech_id: 5, tech_id2: 6 };
const fields = async () => undefined;

it('stores a new meter with its fields or not at all, and changes it then', async () => {
  const full = () => Promise.reject(new Error('full'));
  await expect(saveMeter(db, { ...NEW, ...place }, full)).rejects.toThrow('full');
  expect(await storedMeter(db, 'barcode', '17')).toBeUndefined();

  const id = await saveMeter(db, { ...NEW, ...place }, fields);
  expect(id).toBe(A);
  expect(await storedMeter(db, 'id', A)).toMatchObject({
    ...place,
    e_faktor: '1.00',
    verbrauch: '[]',
  });
  await saveMeter(db, { ...NEW, ...place, id, e_faktor: '2,50', raum_id: 7 }, fields);
  expect(await storedMeter(db, 'id', A)).toMatchObject({
    e_faktor: '2.50',
    raum_id: 7,
    in_bearbeitung: 1,
  });
});

it('leaves the place of a meter that the server knows', async () => {
  await insert(db, 'vrk_energie', { id: A, online_id: 9, ...place });
  const moved = { ...NEW, id: A, online_id: 9, e_bezeichnung: 'Neu', objekt_id: 8, raum_id: 0 };
  await saveMeter(db, moved as Meter, fields);
  expect(await storedMeter(db, 'id', A)).toMatchObject({ ...place, e_bezeichnung: 'Neu' });
  expect(await saveMeter(db, { ...moved, id: 5 } as Meter, fields)).toBe(0);
});
