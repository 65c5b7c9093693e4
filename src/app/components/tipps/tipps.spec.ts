import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { FileOpener } from '../../platform/file-opener';
import { Files } from '../../platform/files';
import { DbService } from '../../services/db/db.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { DialogRef } from '../dialog/dialog-ref';
import { TippsPage } from './tipps.page';

let server: TrialServer;

beforeEach(async () => {
  const dialog = { provide: DialogRef, useValue: new DialogRef(() => undefined) };
  TestBed.configureTestingModule({ providers: [dialog] });
  server = await signedIn();
});
afterEach(() => server.close());

async function open() {
  const opened: string[] = [];
  const told: string[] = [];
  vi.spyOn(TestBed.inject(FileOpener), 'open').mockImplementation(async (path, type) => {
    const { size } = await TestBed.inject(Files).read(path);
    opened.push(`${path} ${type} ${size > 100}`);
  });
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
    told.push(text);
  });
  const fixture = TestBed.createComponent(TippsPage);
  fixture.componentRef.setInput('frage', { id: 5 });
  const page = fixture.nativeElement as HTMLElement;
  const texts = (selector: string) =>
    [...page.querySelectorAll(selector)].map(({ textContent }) => textContent.trim());
  await vi.waitFor(() => expect(texts('ion-card-title').length).toBeGreaterThan(0));
  const tap = async (name: string) => {
    const buttons = [...page.querySelectorAll('button')];
    buttons.find(({ textContent }) => textContent.includes(name))!.click();
    await vi.waitFor(() => expect(opened.length + told.length).toBeGreaterThan(0));
  };
  return { opened, told, texts, tap };
}

it('lists the tips by name with the files that can be read', async () => {
  const tip = { quest_id: 5, beschreibung: '' };
  await insert(
    TestBed.inject(DbService),
    'vrk_questions_tipps',
    { ...tip, name: 'C', files: 'no list' },
    { ...tip, name: 'B', files: 'null' },
    { ...tip, name: 'A', files: '[{},{"file":"a.pdf"}]' },
    { ...tip, name: 'D', quest_id: 6 },
  );
  const { texts } = await open();
  expect(texts('ion-card-title')).toEqual(['A', 'B', 'C']);
  expect(texts('ion-card button')).toEqual(['a.pdf']);
});

it('opens the file from its place in the list, and says why it can not', async () => {
  const { id } = server.rows('vrk_questions_tipps').find(({ files }) => files !== 'null')!;
  const files = JSON.stringify([{ file: '../plan.pdf' }, { file: '../anlagen/photo.png' }]);
  await insert(TestBed.inject(DbService), 'vrk_questions_tipps', {
    id,
    quest_id: 5,
    name: '',
    files,
  });
  const { opened, told, tap } = await open();
  await tap('photo.png');
  expect(opened).toEqual(['Tarvo/photo.png image/png true']);

  opened.length = 0;
  server.fail('getFile', { kind: 'errorBefore' });
  await tap('plan.pdf');
  expect([opened, told]).toEqual([[], ['Der Server meldet einen Fehler (500)']]);
});
