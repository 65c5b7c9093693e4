import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { Store } from '../../platform/store';
import { NOWHERE } from '../../services/places/place';
import { lastRoom } from './last-room';

it('begins the next room where the last one was saved, but on no floor that is out of use by now', async () => {
  const db = testDatabase();
  const floor = { objekt_id: 1, gebaeude: 2, bezeichnung: 'EG' };
  await insert(db, 'vrk_raumbuch', { ...floor, id: 10 }, { ...floor, id: 11, archiviert: 1 });
  const after = (etage: string) => {
    const entries = { default_objekt_id: '1', default_etage_id: etage, default_kat_id: '5' };
    return lastRoom(db, new Map(Object.entries(entries)) as unknown as Store);
  };
  const place = { objekt_id: 1, geb_id: 2, etage_id: 10, raum_id: 0 };
  expect(await after('10')).toEqual({ place, tech_id: 5 });
  expect(await after('11')).toEqual({ place: NOWHERE, tech_id: 0 });
});
