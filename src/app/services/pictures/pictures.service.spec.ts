import { TestBed } from '@angular/core/testing';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import type { PictureOwner } from './kinds';
import { Pictures } from './pictures.service';
import { bildertasksfor, type Picture } from './queue';

const photo = new Blob(['photo']);
const question: PictureOwner = {
  pfad: 'fragenbilderrb',
  id: 5,
  onlineid: 9,
  objekt_id: 8,
  itemid: 71,
};
/** Its folder has the same name: r 9 71 5 and r 9 7 15. */
const neighbour: PictureOwner = { ...question, itemid: 7, id: 15 };
const room = (id: number): PictureOwner => ({
  pfad: 'raeume',
  id,
  onlineid: 0,
  objekt_id: 5,
  itemid: 0,
});

let pictures: Pictures;
let db: DbService;
let files: Files;
beforeEach(() => {
  TestBed.configureTestingModule({ providers: [provideDatabase(), provideFiles()] });
  pictures = TestBed.inject(Pictures);
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
});

const names = async (owner: PictureOwner) => (await pictures.list(owner)).map(({ fname }) => fname);
const queued = async () =>
  (await db.query(qb.selectFrom('bilder_protokoll').select('fname'))).rows.map(
    ({ fname }) => fname,
  );

it.each([
  ['two questions that share a folder', neighbour],
  ['an installation and a component with its number', { ...question, part: true }],
])('keeps apart the pictures of %s', async (_, other) => {
  await pictures.add(question, photo, '1.jpg');
  await pictures.add(other, photo, '2.jpg');
  expect(await names(question)).toEqual(['1.jpg']);
  await pictures.delete(await pictures.list(question));
  expect(await names(question)).toEqual([]);
  expect(await names(other)).toEqual(['2.jpg']);
});

it('finds the pictures of a question whose element got its server id', async () => {
  await pictures.add(question, photo, '1.jpg');
  await db.query(qb.updateTable('bilder_protokoll').set({ itemid: 300 }));
  await pictures.add({ ...question, itemid: 300 }, photo, '2.jpg');
  expect(await names({ ...question, itemid: 300 })).toEqual(['1.jpg', '2.jpg']);
});

it.each<[string, PictureOwner, (there: Picture[]) => Promise<void>]>([
  ['records', room(1), () => pictures.delBilder('raeume', [1, 3])],
  ['a question', question, (there) => pictures.delete(there)],
])('deletes the pictures of %s, though a file is gone already', async (_, owner, remove) => {
  await pictures.add(room(2), photo, 'other.jpg');
  await pictures.add(owner, photo, '1.jpg');
  await pictures.add(owner, photo, '2.jpg');
  const there = await pictures.list(owner);
  const [gone] = there;
  await files.removeFile(`${gone.pfad}/${gone.fname}`);
  await remove(there);
  expect([await names(owner), await queued()]).toEqual([[], ['other.jpg']]);
});

it('leaves no file behind that nobody would send', async () => {
  const write = vi.spyOn(files, 'write');
  write.mockRejectedValueOnce(new Error('no'));
  await expect(pictures.add(room(1), photo, '1.jpg')).rejects.toThrow('no');
  expect(await queued()).toEqual([]);
  // the app may end at any moment
  write.mockImplementationOnce(async () => expect(await queued()).toEqual(['1.jpg']));
  await pictures.add(room(1), photo, '1.jpg');

  await db.query({ sql: 'DROP TABLE bilder_protokoll', parameters: [] });
  await expect(pictures.add(room(1), photo, '../1.jpg')).rejects.toThrow();
  expect(await names(room(1))).toEqual([]);
});

it('counts the pictures of whole objects and of single records, but for floors', async () => {
  await pictures.add(room(1), photo, '1.jpg');
  await pictures.add({ ...room(2), pfad: 'etagen' }, photo, '2.jpg');
  await pictures.add({ ...question, objekt_id: 5 }, photo, '3.jpg');
  expect(await bildertasksfor(db, 'objekte', 'objekt_id', [5])).toHaveLength(1);
  expect(await bildertasksfor(db, 'raeume', 'lokalid', [1, 2])).toHaveLength(1);
});
