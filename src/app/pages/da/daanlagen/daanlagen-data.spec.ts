import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import type { DbService } from '../../../services/db/db.service';
import { loadElemente } from './daanlagen-data';

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  await insert(
    db,
    'vrk_categories',
    { id: 1, name: 'Wasser' },
    { id: 2, name: 'aufzüge' },
    { id: 3, name: 'Licht' },
  );
});

it('reads the installations of a building by category and name, with their floors', async () => {
  await insert(
    db,
    'vrk_raumbuch',
    { id: 10, objekt_id: 1, gebaeude: 5 },
    { id: 11, objekt_id: 1, gebaeude: 5, geschoss: 10 },
  );
  const there = { objekt_id: 1, geb_id: 5 };
  await insert(
    db,
    'vrk_anlagen',
    { ...there, id: 1, name: 'Pumpe', tech_id: 1, raum_id: 11, online_id: 1 },
    { ...there, id: 2, name: 'Boiler', tech_id: 1 },
    { ...there, id: 3, name: 'Notlicht', tech_id: 3, raum_id: 99 },
    { ...there, id: 4, name: 'Aufzug', tech_id: 2 },
    { ...there, id: 5, name: 'alt', tech_id: 2, archiviert: 1 },
    { ...there, id: 6, name: 'ohne Kategorie', tech_id: 9 },
    { ...there, id: 7, name: 'anderswo', tech_id: 1, geb_id: 6 },
  );
  const { anlagen } = await loadElemente(db, there);
  expect(anlagen).toEqual([
    { id: 4, online_id: 0, name: 'Aufzug', tech_id: 2, etage_id: null },
    { id: 3, online_id: 0, name: 'Notlicht', tech_id: 3, etage_id: null },
    { id: 2, online_id: 0, name: 'Boiler', tech_id: 1, etage_id: null },
    { id: 1, online_id: 1, name: 'Pumpe', tech_id: 1, etage_id: 10 },
  ]);
});

it('lists what is in no building, or in one that is gone, with its components', async () => {
  await insert(
    db,
    'vrk_anlagen',
    { id: 1, objekt_id: 1, name: 'Laterne', tech_id: 3 },
    { id: 2, objekt_id: 2, name: 'Brunnen', tech_id: 1 },
    { id: 3, objekt_id: 1, geb_id: 7, name: 'Tor', tech_id: 3 },
  );
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 1, anlage_id: 1, bezeichnung: 'mast' },
    { id: 2, anlage_id: 1, bezeichnung: 'Leuchte' },
    { id: 3, anlage_id: 2, bezeichnung: 'Pumpe' },
  );
  const { anlagen, bauteile } = await loadElemente(db, { objekt_id: 1, geb_id: 0 });
  expect(anlagen.map(({ name }) => name)).toEqual(['Laterne', 'Tor']);
  expect(bauteile).toEqual([
    { id: 2, online_id: 0, name: 'Leuchte', parent: 1 },
    { id: 1, online_id: 0, name: 'mast', parent: 1 },
  ]);
});
