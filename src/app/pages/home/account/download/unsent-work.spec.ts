import { testDatabase } from '../../../../../testing/database';
import { A, B } from '../../../../../testing/places';
import { insert } from '../../../../../testing/rows';
import { checkData, unchangedStock, unsentWork } from './unsent-work';

it('counts what the server has not got, but no marks of floors', async () => {
  const db = testDatabase();
  const known = { online_id: 5, in_bearbeitung: 1 };
  await insert(db, 'vrk_raumbuch', { id: 5, ...known });
  expect(await checkData(db)).toBe(false);

  await insert(db, 'vrk_raumbuch', { id: A }, { id: 6, geschoss: 5, ...known });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: A }, { id: 5, online_id: 5 });
  // meters that were only downloaded are no work, but no download brings them again
  await insert(db, 'vrk_energie', { id: A, online_id: 5 });
  await insert(db, 'bilder_protokoll', { tp: 'raeume' }, { tp: 'etagen' });
  const counts = (await unsentWork(db)).map(({ name, count }) => `${name} ${count}`);
  expect(counts).toEqual([
    'GENERAL.FM.buildings 1',
    'GENERAL.FM.floors 1',
    'GENERAL.FM.rooms 1',
    'REGISTER.photos 1',
    'HOME.ACCOUNT.floorphotos 1',
  ]);
});

it('knows what is here from what has to go up', async () => {
  const db = testDatabase();
  const found = async () => [await checkData(db), await checkData(db, { floorPhotos: false })];
  await insert(db, 'bilder_protokoll', { tp: 'etagen' });
  expect(await found()).toEqual([true, false]);
  await insert(db, 'vrk_energie', { online_id: 5 });
  expect(await found()).toEqual([true, true]);
  // who can't sign out because of it is told what it is
  await insert(db, 'vrk_energie', { online_id: 6, in_bearbeitung: 1 });
  expect(await unchangedStock(db)).toMatchObject([{ name: 'ENERGIE.datacollector', count: 1 }]);
});

it('leads to the list that sends the work, and to none where nothing does', async () => {
  const db = testDatabase();
  await insert(
    db,
    'vrk_objekte',
    { id: 1, online_id: 1, in_bearbeitung: 1 },
    { id: 2, online_id: 2 },
  );
  const room = { geschoss: 5, online_id: 0 };
  await insert(db, 'vrk_raumbuch', { ...room, id: A, objekt_id: 1 });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: A, objekt_id: 2 });
  await insert(db, 'vrk_raumbuch_quickcheck', { id: A });
  await insert(db, 'vrk_massnahmen', { id: A, mn_art: 'QuickCheck', aid: A });
  await insert(db, 'vrk_mangel', { id: A, qc_id: A });
  const lists = async () =>
    Object.fromEntries(
      (await unsentWork(db)).map(({ name, list }) => [name.split('.').at(-1), list]),
    );
  expect(await lists()).toEqual({
    objects: 'DaObjektePage',
    rooms: 'DaObjektePage',
    buildings: null,
    title: 'QcListePage',
    measures: 'QcListePage',
    defects: 'QcListePage',
  });

  // the list of checks shows that of an activity, but doesn't send it
  await insert(db, 'vrk_aktivitaeten', { akt_id: 9 });
  await db.query({ sql: 'UPDATE vrk_raumbuch_quickcheck SET akt_id = 9', parameters: [] });
  const along = 'AktListePage';
  expect(await lists()).toMatchObject({ title: along, measures: along, defects: along });

  await insert(db, 'vrk_raumbuch', { ...room, id: B, objekt_id: 2, in_bearbeitung: 1 });
  await insert(db, 'vrk_massnahmen', { id: B, mn_art: 'Standart' });
  await insert(db, 'vrk_mangel', { id: B });
  const own = { rooms: 'RListePage', measures: 'MnListePage', defects: 'MstMglPage' };
  expect(await lists()).toMatchObject(own);
});
