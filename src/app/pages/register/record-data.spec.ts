import { testDatabase } from '../../../testing/database';
import { A, B, C } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { ANLAGE } from '../anlagen/kinds';
import { RAUM } from '../raeume/kinds';
import type { RecordKind } from '../record/record-kind';
import { openRecord, storePlace } from './record-data';

/** Buildings 10 and 11 are in object 1, building 20 in object 2; floor and room are numbered alike. */
const OLD = { objekt_id: 1, geb_id: 10, etage_id: 100, raum_id: A };
const NEXT_DOOR = { objekt_id: 1, geb_id: 11, etage_id: 110, raum_id: 111 };
const FAR_AWAY = { objekt_id: 2, geb_id: 20, etage_id: 200, raum_id: 201 };

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  await insert(db, 'vrk_objekte', { id: 1 }, { id: 2 });
  for (const { objekt_id, geb_id, etage_id, raum_id } of [OLD, NEXT_DOOR, FAR_AWAY]) {
    await insert(db, 'vrk_raumbuch', { id: etage_id, objekt_id, gebaeude: geb_id });
    // data collection leaves the building to the floor
    await insert(db, 'vrk_raumbuch', { id: raum_id, objekt_id, geschoss: etage_id, gebaeude: 0 });
  }
  await insert(db, 'vrk_raumbuch', { id: B, objekt_id: 1, geschoss: 100 });
  const inRoom = { objekt_id: 1, geb_id: 10, raum_id: A };
  await insert(db, 'vrk_anlagen', { ...inRoom, id: A }, { ...inRoom, id: B, raum_id: B });
  const teile = [A, B, 0].map((raum_id, i) => ({ id: A + i, anlage_id: A, raum_id }));
  await insert(db, 'vrk_anlagen_teile', ...teile, { id: A + 3, anlage_id: B, raum_id: B });

  await insert(db, 'vrk_stoerung', { id: A, objekt_id: 1, anlage_id: A });
  await insert(db, 'vrk_mangel', { id: A, objekt_id: 1, teil_id: C }, { id: B, objekt_id: 1 });
  await insert(db, 'vrk_ticket', { id: A, objekt_id: 1, typ: 'raum', target: A });
  const photos = ['raeume', 'anlagen', 'teile', 'stobilder', 'mglbilder', 'ticketbilder'];
  await insert(
    db,
    'bilder_protokoll',
    ...photos.map((tp) => ({ tp, lokalid: tp === 'teile' ? C : A, objekt_id: 1 })),
    // these name their assessment, and another installation
    { tp: 'zbmglbilder', lokalid: A, objekt_id: 1 },
    { tp: 'anlagen', lokalid: B, objekt_id: 1 },
  );
});

const sql = async (text: string) =>
  (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
const column = async (text: string) => (await sql(text)).flatMap((row) => Object.values(row));

async function move(kind: RecordKind, place: typeof OLD) {
  const { record } = (await openRecord(db, kind, A))!;
  await storePlace(db, kind, { record, place }, async () => undefined);
  const moved = (table: string) => sql(`SELECT id FROM ${table} WHERE objekt_id = 2`);
  return {
    anlagen: await sql('SELECT objekt_id, geb_id, raum_id, in_bearbeitung FROM vrk_anlagen'),
    teile: await column('SELECT raum_id FROM vrk_anlagen_teile'),
    recorded: (await Promise.all(['vrk_stoerung', 'vrk_mangel', 'vrk_ticket'].map(moved))).flat(),
    photos: await column('SELECT tp FROM bilder_protokoll WHERE objekt_id = 2'),
  };
}

const ofInstallation = ['anlagen', 'teile', 'stobilder', 'mglbilder'];

it.each([
  ['installation next door', ANLAGE, NEXT_DOOR, { teile: [111, 111, 0, B], photos: [] }],
  ['installation far away', ANLAGE, FAR_AWAY, { teile: [201, 201, 0, B], photos: ofInstallation }],
  ['room next door', RAUM, NEXT_DOOR, { teile: [A, B, 0, B], photos: [] }],
  [
    'room far away',
    RAUM,
    FAR_AWAY,
    { teile: [A, B, 0, B], photos: ['raeume', ...ofInstallation, 'ticketbilder'] },
  ],
])('takes along what belongs to an %s', async (_, kind, place, { teile, photos }) => {
  const { objekt_id, geb_id } = place;
  const raum_id = kind === RAUM ? A : place.raum_id;
  const found = await move(kind, place);
  expect(found.anlagen).toEqual([
    { objekt_id, geb_id, raum_id, in_bearbeitung: 1 },
    { objekt_id: 1, geb_id: 10, raum_id: B, in_bearbeitung: 0 },
  ]);
  expect(found.teile).toEqual(teile);
  expect(found.photos).toEqual(photos);
  expect(found.recorded).toHaveLength(photos.filter((tp) => tp.endsWith('bilder')).length);
});

it('leaves all as it is when a room stays, though only its floor names the building', async () => {
  expect((await move(RAUM, OLD)).anlagen).toMatchObject([{ in_bearbeitung: 0 }, {}]);
});

it.each([
  ['floor', { ...OLD, etage_id: 101 }],
  ['building', NEXT_DOOR],
])('takes along the equipment of a room to another %s, with what was counted', async (_, place) => {
  await insert(db, 'vrk_raumbuch', { id: 101, objekt_id: 1, gebaeude: 10 });
  const inRoom = { objekt_id: 1, gebaeude_id: 10, geschoss: 100, raum_id: A };
  await insert(db, 'vrk_equipment', { ...inRoom, id: 1 }, { ...inRoom, id: 2, raum_id: B });
  await insert(db, 'vrk_equipment_inventur_detail', { ...inRoom, id: 1 });
  await move(RAUM, place);
  const floors = (table: string) => column(`SELECT gebaeude_id, geschoss FROM ${table}`);
  const now = [place.geb_id, place.etage_id];
  expect(await floors('vrk_equipment')).toEqual([...now, 10, 100]);
  expect(await floors('vrk_equipment_inventur_detail')).toEqual(now);
});

it('leaves the mark to data collection where that sends the whole object', async () => {
  await sql('UPDATE vrk_objekte SET in_bearbeitung = 1 WHERE id = 2');
  expect((await move(RAUM, FAR_AWAY)).anlagen[0]).toMatchObject({ geb_id: 20, in_bearbeitung: 0 });
});

it('takes equipment and meters along, which name the building too', async () => {
  const place = { objekt_id: 1, raum_id: A };
  await insert(db, 'vrk_equipment', { ...place, gebaeude_id: 10, geschoss: 100, bezeichnung: 'x' });
  await insert(
    db,
    'vrk_energie',
    { ...place, geb_id: 10 },
    { objekt_id: 1, geb_id: 10, anlage_id: A },
  );
  await insert(db, 'vrk_energie', { objekt_id: 1, geb_id: 10, anlage_id: B });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: 11, objekt_id: 1, bezeichnung: 'Anbau' });
  await move(RAUM, NEXT_DOOR);
  expect(
    await sql(
      'SELECT gebaeude_id, geschoss, raum_id, in_bearbeitung, bezeichnung2 FROM vrk_equipment',
    ),
  ).toEqual([
    {
      gebaeude_id: 11,
      geschoss: 110,
      raum_id: A,
      in_bearbeitung: 1,
      bezeichnung2: expect.stringMatching(/->Anbau->.*->x$/),
    },
  ]);
  expect(await column('SELECT geb_id FROM vrk_energie')).toEqual([11, 11, 10]);
  expect(await column('SELECT in_bearbeitung FROM vrk_energie')).toEqual([1, 1, 0]);
});
