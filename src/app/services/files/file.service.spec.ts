import { TestBed } from '@angular/core/testing';

import { provideFiles } from '../../../testing/device';
import { FileService } from './file.service';

let files: FileService;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideFiles()] });
  files = TestBed.inject(FileService);
  await files.makepfadsingle('', 'Tarvo');
  await files.makepfadsingle('Tarvo/', 'anlagen');
  await files.makepfadsingle('Tarvo/anlagen/', 'a1000000');
  await files.savedatei('photo', 'Tarvo/anlagen/a1000000/1.jpg');
});

const names = async (base: string, ordner: string) =>
  (await files.readdir(base, ordner)).map(({ name }) => name);

it('keeps the photos of a folder that is made again, and moves them with it', async () => {
  const folder = await files.makepfadsingle('Tarvo/anlagen/', 'a1000000');
  expect(folder.nativeURL).toBe(`${files.dataDirectory}Tarvo/anlagen/a1000000/`);

  await files.moveDir('Tarvo/anlagen/', 'a1000000', 'Tarvo/anlagen/', 'a812');
  expect(await names('Tarvo/', 'anlagen')).toEqual(['a812']);
  expect(await names('Tarvo/anlagen/', 'a812')).toEqual(['1.jpg']);
});

it.each<[string, () => Promise<unknown>, unknown]>([
  ['a folder without its parent', () => files.makepfadsingle('Tarvo/raeume/', 'r1'), ''],
  ['a move onto a folder', () => files.moveDir('Tarvo/', 'anlagen', '', 'Tarvo'), ''],
  ['the removal of a missing folder', () => files.deldir('Tarvo/raeume'), false],
  ['the removal of a missing file', () => files.deldatei('Tarvo/', '1.jpg'), expect.any(Error)],
  ['a file without its folder', () => files.savedatei('x', 'Tarvo/raeume/1'), expect.any(Error)],
  ['a way out of the data folder', () => files.savedatei('x', 'Tarvo/../../x'), expect.any(Error)],
  ['a missing folder', () => files.checkordner('Tarvo/', 'raeume'), expect.any(Error)],
])('fails for %s', async (_, step, failure) => {
  await expect(step()).rejects.toEqual(failure);
});

it('takes names from outside without their folders', async () => {
  await files.copydatei(
    `${files.dataDirectory}Tarvo/anlagen/a1000000/`,
    '1.jpg',
    'Tarvo/anlagen/a1000000',
    '..\\../plan.pdf',
  );
  expect(await names('Tarvo/anlagen/', 'a1000000')).toEqual(['1.jpg', 'plan.pdf']);
  await expect(files.deldatei('Tarvo/anlagen/', '..')).rejects.toThrow();
  await files.deldatei('Tarvo/anlagen/a1000000/', 'x/../plan.pdf');
  expect(await names('Tarvo/anlagen/', 'a1000000')).toEqual(['1.jpg']);
});
