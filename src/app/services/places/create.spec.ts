import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { createInstallation, createRoom } from './create';

const FLOOR = 1000000;
const ROOM = FLOOR + 1;

let db: DbService;
beforeEach(() => (db = testDatabase()));

const newRoom = () =>
  createRoom(db, {
    objekt_id: 3,
    bezeichnung: "Kühl'raum ",
    tech_id: 110,
    geschoss: { gebaeude: 7, bezeichnung: 'Keller' },
  });
const newInstallation = () =>
  createInstallation(db, { objekt_id: 3, geb_id: 7, name: 'Kessel', tech_id: 110 });

const stored = async () => ({
  rooms: (await db.query(qb.selectFrom('vrk_raumbuch').selectAll())).rows,
  installations: (await db.query(qb.selectFrom('vrk_anlagen').selectAll())).rows,
});

it('makes a floor with its room, then a room on the same floor', async () => {
  expect(await newRoom()).toEqual({ id: ROOM, geschoss: FLOOR });
  const next = { objekt_id: 3, bezeichnung: 'Lager', tech_id: 110, geschoss: FLOOR };
  expect(await createRoom(db, next)).toEqual({ id: ROOM + 1, geschoss: FLOOR });
  const { rooms } = await stored();
  expect(rooms).toMatchObject([
    { id: FLOOR, objekt_id: 3, geschoss: 0, gebaeude: 7, bezeichnung: 'Keller', tech_id: 0 },
    { id: ROOM, geschoss: FLOOR, gebaeude: 0, bezeichnung: "Kühl'raum ", tech_id: 110 },
    { id: ROOM + 1, geschoss: FLOOR, gebaeude: 0, online_id: 0, flaeche: '0.00' },
  ]);
});

it('makes an installation that the next upload takes along', async () => {
  expect(await newInstallation()).toBe(1000000);
  const { installations } = await stored();
  expect(installations).toMatchObject([
    { id: 1000000, online_id: 0, anzahl: 1, raum_id: 0, geb_id: 7, hersteller: '' },
  ]);
});

it.each([
  ['is listed as not uploaded', 0, 1],
  ['goes up with its object while that is out', 1, 0],
])('what is made %s', async (_, in_bearbeitung, mark) => {
  await insert(db, 'vrk_objekte', { id: 3, in_bearbeitung });
  await newRoom();
  await newInstallation();
  const { rooms, installations } = await stored();
  const marks = [...rooms, ...installations].map((row) => row.in_bearbeitung);
  expect(marks).toEqual([0, mark, mark]);
});

it.each([
  ['UPDATE ON vrk_lastids', newRoom],
  ['INSERT ON vrk_raumbuch WHEN new.geschoss = 0', newRoom],
  ['INSERT ON vrk_raumbuch WHEN new.geschoss > 0', newRoom],
  ['INSERT ON vrk_lastids', newInstallation],
  ['INSERT ON vrk_anlagen', newInstallation],
])('leaves nothing half made when %s fails, so a second try makes one', async (step, make) => {
  const sql = `CREATE TRIGGER stop BEFORE ${step} BEGIN SELECT raise(ABORT, 'full'); END`;
  await db.query({ sql, parameters: [] });
  await expect(make()).rejects.toThrow('full');
  expect(await stored()).toEqual({ rooms: [], installations: [] });

  await db.query({ sql: 'DROP TRIGGER stop', parameters: [] });
  await make();
  const { rooms, installations } = await stored();
  expect([...rooms, ...installations].map(({ id }) => id)).toEqual(
    make === newRoom ? [FLOOR, ROOM] : [1000000],
  );
});
