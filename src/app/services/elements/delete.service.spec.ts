import { TestBed } from '@angular/core/testing';
import type { TranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { A, addPhoto, B } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import type { Row, TableName } from '../db/schema';
import { qb } from '../db/statements';
import { Pictures } from '../pictures/pictures.service';
import { ElementDeletion } from './delete.service';
import { entriesLost } from './entries-lost';
import { ELEMENTS, PLACES, recordFolder } from './kinds';
import { addNotes } from './notes';

let db: DbService;
let files: Files;
let deletion: ElementDeletion;

/** Two objects alike: id n has building n1, floor n2, rooms n3 and n4, installation n5, component n6. */
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideDatabase(), provideFiles()] });
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
  deletion = TestBed.inject(ElementDeletion);
  const pictures = TestBed.inject(Pictures);
  for (const objekt_id of [1, 2]) {
    const id = (place: number) => objekt_id * 10 + place;
    const floor = { id: id(2), objekt_id, geschoss: 0, gebaeude: id(1) };
    const room = { ...floor, geschoss: id(2) };
    await insert(db, 'vrk_objekte', { id: objekt_id });
    await insert(db, 'vrk_raumbuch_gebaeude', { id: id(1), objekt_id });
    await insert(db, 'vrk_raumbuch', floor, { ...room, id: id(3) }, { ...room, id: id(4) });
    await insert(db, 'vrk_anlagen', {
      id: id(5),
      name: 'Lift',
      objekt_id,
      geb_id: id(1),
      raum_id: id(3),
    });
    await insert(db, 'vrk_anlagen_teile', {
      id: id(6),
      bezeichnung: 'Motor',
      anlage_id: id(5),
      raum_id: id(3),
    });
    await insert(db, 'vrk_spezifikation_value_raum', { target_id: id(3), spez_id: 1, value: 'x' });
    const owner = { onlineid: 0, objekt_id, itemid: 0 };
    for (const each of [
      { pfad: 'etagen', id: id(2) },
      { pfad: 'raeume', id: id(3) },
      { pfad: 'teile', id: id(6) },
    ] as const)
      await pictures.add({ ...owner, ...each }, new Blob(['photo']), `${each.id}.jpg`);
  }
});

const TRANSLATE = {
  instant: (key: string, values?: { n?: number; names?: string }) =>
    values ? `${values.n ?? values.names}` : key,
} as TranslateService;

const all = async <T extends TableName>(table: T) =>
  (await db.query(qb.selectFrom(table as 'vrk_anlagen').selectAll())).rows as unknown as Row<T>[];

it('deletes an object with everything below it, and nothing of another', async () => {
  // a photo that is gone already stops nothing
  await files.removeFile('Tarvo/raeume/r13/13.jpg');
  await deletion.deletePlaces({ objekte: [1] });
  const left = await Promise.all(Object.values(PLACES).map(({ table }) => all(table)));
  expect(left.map((rows) => rows.map(({ id }) => id))).toEqual([
    [2],
    [21],
    [22, 23, 24],
    [25],
    [26],
  ]);
  expect((await all('vrk_spezifikation_value_raum')).map((row) => row.target_id)).toEqual([23]);
  expect((await all('bilder_protokoll')).map(({ fname }) => fname)).toEqual([
    '22.jpg',
    '23.jpg',
    '26.jpg',
  ]);
  expect((await files.list('Tarvo/teile')).map(({ name }) => name)).toEqual(['t26']);
});

it('leaves the plant of a deleted building, without its place, which the question says', async () => {
  const question = (places: object) => entriesLost(db, TRANSLATE, places);
  const plant = 'ANLAGEN.unit Lift, ANLAGEN.component Motor';
  expect(await Promise.all([question({ gebaeude: [11] }), question({ raeume: [13] })])).toEqual([
    plant,
    plant,
  ]);
  expect(await question({ objekte: [1] })).toBe('');
  await deletion.deletePlaces({ gebaeude: [11] });
  expect((await all('vrk_raumbuch')).map(({ id }) => id)).toEqual([22, 23, 24]);
  expect((await all('vrk_anlagen'))[0]).toMatchObject({ id: 15, geb_id: 0, raum_id: 0 });
  expect((await all('vrk_anlagen_teile'))[0]).toMatchObject({ id: 16, raum_id: 0 });
});

it('deletes nothing when a step fails, or for a record that was never saved', async () => {
  await deletion.deletePlaces({ raeume: [0] });
  await db.query({
    sql: `CREATE TRIGGER stop BEFORE DELETE ON vrk_anlagen_teile BEGIN SELECT raise(ABORT, 'stop'); END`,
    parameters: [],
  });
  await expect(deletion.deletePlaces({ objekte: [1] })).rejects.toThrow('stop');
  expect(await all('vrk_objekte')).toHaveLength(2);
  expect(await all('vrk_raumbuch')).toHaveLength(6);
  expect((await files.list('Tarvo/teile')).map(({ name }) => name)).toEqual(['t16', 't26']);
});

const RECORDS = ['stoerungen', 'mangel', 'ticket', 'massnahmen', 'equipment', 'energie'] as const;

it.each(RECORDS)('deletes of %s all that belongs to the record', async (kind) => {
  const { table, values, bilder } = ELEMENTS[kind];
  for (const id of [A, B]) {
    await insert(db, table as 'vrk_mangel', { id });
    await insert(db, values, { target_id: id, value: '1' });
    await db.query(addNotes('unclear', kind, [id]));
    const typed = { page: '', opened: '{}', entries: '{}', hidden_at: 1 };
    await insert(db, 'lokal_unfinished', { ...typed, kind, record_id: id });
    for (const each of bilder) await addPhoto(db, files, each, id);
  }
  await deletion.deleteRecords(kind, [A]);
  const ids = async (from: TableName, column = 'id') => {
    const sql = `SELECT ${column} AS id FROM ${from}`;
    return (await db.query<{ id: number }>({ sql, parameters: [] })).rows.map(({ id }) => id);
  };
  expect(await ids(table)).toEqual([B]);
  expect(await ids(values, 'target_id')).toEqual([B]);
  expect(await ids('lokal_notes', 'record_id')).toEqual([B]);
  expect(await ids('lokal_unfinished', 'record_id')).toEqual([B]);
  const photos = (await all('bilder_protokoll')).filter(({ lokalid }) => lokalid >= A);
  expect(photos.map(({ pfad }) => pfad)).toEqual(bilder.map((each) => recordFolder(each, B)));
  for (const each of bilder)
    expect((await files.list(`Tarvo/${each}`)).map(({ name }) => name)).toEqual([`${each[0]}${B}`]);
});

it('names what evaluations hold about a place, and lets no photo of it go up', async () => {
  await db.query(qb.updateTable('vrk_anlagen').set({ raum_id: 0, geb_id: 0 }));
  await db.query(qb.updateTable('vrk_anlagen_teile').set({ raum_id: 0 }));
  const lost = (places: object) => entriesLost(db, TRANSLATE, places);
  expect(await lost({ raeume: [13] })).toBe('');

  await insert(
    db,
    'vrk_reinigung_questions',
    { raum_id: 13, punkte: 3 },
    { raum_id: 13, punkte: -1 },
  );
  await insert(db, 'vrk_raum_reinigung', { raum_id: 13, bemerkung: 'klemmt' }, { raum_id: 23 });
  await insert(db, 'vrk_zustandsbewertung_questions', { raum_id: 13, jein: 'nein' });
  await insert(db, 'vrk_raumbuch_questions', { raum_id: 14, jein: 'ja' });
  await insert(db, 'vrk_betrieb_questions', { teil_id: 16, punkte: 0 });
  const photo = { pfad: 'fragenbilderrb', id: 1, onlineid: 2, objekt_id: 3 } as const;
  for (const itemid of [13, 23])
    await TestBed.inject(Pictures).add({ ...photo, itemid }, new Blob(['photo']), `${itemid}.jpg`);
  const found = [{ raeume: [13] }, { gebaeude: [11] }, { anlagen: [15] }, { objekte: [1] }];
  expect(await Promise.all(found.map(lost))).toEqual(['4', '5', '1', '6']);

  // what is recorded on them stays, and has no place then
  await insert(db, 'vrk_stoerung', { raum_id: 13, beschreibung: 'Tür klemmt' }, { raum_id: 23 });
  await insert(db, 'vrk_mangel', { teil_id: 16, bezeichnung: 'Rost <1 mm' });
  expect(await Promise.all([{ raeume: [13] }, { anlagen: [15] }].map(lost))).toEqual([
    '4 STO.malfunction Tür klemmt',
    '1 MANGEL.defect Rost &lt;1 mm',
  ]);
  await insert(db, 'vrk_equipment', { raum_id: A, bezeichnung: 'Leiter' }, { raum_id: 14 });
  await insert(db, 'vrk_energie', { raum_id: A, e_bezeichnung: 'Gas' });
  expect(await lost({ raeume: [A, 14] })).toMatch(/EQUIPMENT.equipment Leiter, \S+ Gas$/);

  await deletion.deletePlaces({ raeume: [13] });
  const left = (await all('bilder_protokoll')).filter(({ tp }) => tp === 'fragenbilderrb');
  expect(left.map(({ itemid }) => itemid)).toEqual([23]);
  expect(await files.list('Tarvo/fragenbilderrb/r2131')).toEqual([]);
});
