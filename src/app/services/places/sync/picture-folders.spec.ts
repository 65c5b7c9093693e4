import { TestBed } from '@angular/core/testing';

import { testDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { A, addPhoto, B } from '../../../../testing/places';
import { Files } from '../../../platform/files';
import type { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import { PictureFolders } from './picture-folders';

let db: DbService;
let files: Files;
let folders: PictureFolders;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideFiles()] });
  db = testDatabase();
  files = TestBed.inject(Files);
  folders = TestBed.inject(PictureFolders);
  await addPhoto(db, files, 'raeume', A, { fname: '1.jpg', onlineid: 7 });
});

const photos = async () =>
  (
    await db.query(
      qb.selectFrom('bilder_protokoll').select(['lokalid', 'pfad', 'fname']).orderBy('fname'),
    )
  ).rows;
const inFolder = async (path: string) => (await files.list(path)).map(({ name }) => name);
const moved = (...names: string[]) =>
  names.map((fname) => ({ lokalid: 7, pfad: 'Tarvo/raeume/r7', fname }));

it('brings the photos of several old ids together with those that are there', async () => {
  await addPhoto(db, files, 'raeume', B, { fname: '2.jpg', onlineid: 7 });
  await addPhoto(db, files, 'raeume', 7, { fname: '3.jpg', onlineid: 7 });
  await folders.checkBilderStruktur();
  expect(await photos()).toEqual(moved('1.jpg', '2.jpg', '3.jpg'));
  expect(await inFolder('Tarvo/raeume')).toEqual(['r7']);
  expect(await inFolder('Tarvo/raeume/r7')).toEqual(['1.jpg', '2.jpg', '3.jpg']);
});

it('leaves a photo where its row finds it, and tries again the next time', async () => {
  const before = await photos();
  await files.createFolder('Tarvo/raeume/r7');
  const copy = vi.spyOn(files, 'copy');
  for (const failing of [
    () => Promise.reject(new Error('full')),
    (_: string, to: string) => files.write(to, ''),
  ]) {
    copy.mockImplementation(failing);
    await folders.checkBilderStruktur();
    expect(await photos()).toEqual(before);
    expect(await inFolder(`Tarvo/raeume/r${A}`)).toEqual(['1.jpg']);
  }
  copy.mockRestore();
  await files.removeFolder('Tarvo/raeume/r7');

  // killed after the move, before the database knew of it
  await files.moveFolder(`Tarvo/raeume/r${A}`, 'Tarvo/raeume/r7');
  await folders.checkBilderStruktur();
  expect(await photos()).toEqual(moved('1.jpg'));
});

it('keeps the photos of two records apart when one gets the old id of the other', async () => {
  await addPhoto(db, files, 'raeume', 7, { fname: '2.jpg', onlineid: B });
  const before = await photos();
  await folders.checkBilderStruktur();
  const after = await photos();
  // killed after the moves, before the database knew of them
  for (const { fname, lokalid, pfad } of before)
    await db.query(
      qb
        .updateTable('bilder_protokoll')
        .set({ lokalid, pfad, onlineid: lokalid === 7 ? B : 7 })
        .where('fname', '=', fname),
    );
  await folders.checkBilderStruktur();
  expect(await photos()).toEqual(after);
  expect(after).toEqual([
    ...moved('1.jpg'),
    { lokalid: B, pfad: `Tarvo/raeume/r${B}`, fname: '2.jpg' },
  ]);
  expect(await inFolder('Tarvo/raeume/r7')).toEqual(['1.jpg']);
  expect(await inFolder(`Tarvo/raeume/r${B}`)).toEqual(['2.jpg']);
});
