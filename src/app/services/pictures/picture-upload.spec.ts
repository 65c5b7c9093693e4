import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { addPhoto, C, insertPlaces } from '../../../testing/places';
import { signedIn } from '../../../testing/server';
import { Files } from '../../platform/files';
import { BackgroundService } from '../background/background.service';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { PlaceSender } from '../places/sync/sender.service';
import { OverlaysService } from '../screen/overlays.service';
import { SharedService } from '../state/shared.service';
import { PictureUpload } from './picture-upload';
import { Pictures } from './pictures.service';
import { bildertasks } from './queue';

const room = { pfad: 'raeume', id: 1000000, onlineid: 77, objekt_id: 5, itemid: 0 } as const;

let server: TrialServer;
let db: DbService;
let pictures: Pictures;
let upload: PictureUpload;
let overlays: OverlaysService;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  pictures = TestBed.inject(Pictures);
  upload = TestBed.inject(PictureUpload);
  overlays = TestBed.inject(OverlaysService);
  for (const name of ['1.jpg', '2.jpg', '3.jpg'])
    await pictures.add(room, new Blob([`photo ${name}`]), name);
  await db.query(qb.updateTable('bilder_protokoll').set({ tosend: 1 }));
});
afterEach(() => server.close());

const due = () => bildertasks(db, 'raeume');
const onDevice = async () => (await pictures.list(room)).map(({ fname }) => fname);
const onServer = () => server.photos().map(({ name }) => name);

async function send(): Promise<boolean> {
  TestBed.inject(SharedService).resetObservables();
  overlays.dowaitprogress();
  return upload.bilderhochladen(await due()).finally(() => overlays.stopwait());
}

/** Until the second picture is on its way. */
function second(): Promise<void> {
  return new Promise((resolve) =>
    TestBed.inject(SharedService).textSubject.subscribe(
      (text) => text === 'Bild 2 von 3 wird hochgeladen' && setTimeout(resolve, 100),
    ),
  );
}

it('sends each picture once with its owner, though upload was tapped twice', async () => {
  expect(await Promise.all([send(), send()])).toEqual([true, true]);
  expect(onServer()).toEqual(['1.jpg', '2.jpg', '3.jpg']);
  expect(server.photos()[0].kette).toBe('raeume_1000000_77_5_0');
  expect([await due(), await onDevice()]).toEqual([[], []]);
});

it.each(['cutRequest', 'loginPage'] as const)(
  'keeps a picture for the next run after %s',
  async (kind) => {
    server.fail('uploaddatei', { kind: 'slow', ms: 0 });
    server.fail('uploaddatei', { kind });
    await expect(send()).rejects.toThrow('Fehler bei Bilder hochladen');
    expect(onServer()).toEqual(['1.jpg']);
    expect([(await due()).length, await onDevice()]).toEqual([2, ['2.jpg', '3.jpg']]);
    expect(await send()).toBe(true);
    expect(onServer()).toEqual(['1.jpg', '2.jpg', '3.jpg']);
  },
);

it('ends when the overlay is closed during a picture, and can be started again', async () => {
  server.fail('uploaddatei', { kind: 'slow', ms: 0 });
  server.fail('uploaddatei', { kind: 'slow', ms: 2000 });
  const sending = send();
  await second();
  overlays.stopwait();
  expect(await sending).toBe(false);
  expect(await onDevice()).toEqual(['2.jpg', '3.jpg']);
  expect(await send()).toBe(true);
  expect(onServer()).toEqual(['1.jpg', '2.jpg', '3.jpg']);
  expect(await onDevice()).toEqual([]);
});

it('sends a picture again that failed while nobody saw the app', async () => {
  const show = (hidden: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  const background = TestBed.inject(BackgroundService);
  // the device's events are heard after a moment
  await vi.waitFor(() => (show(true), expect(background.hidden).toBe(true)));
  server.fail('uploaddatei', { kind: 'slow', ms: 0 });
  server.fail('uploaddatei', { kind: 'cutRequest' });
  const sending = send();
  await second();
  expect(onServer()).toEqual(['1.jpg']);
  show(false);
  expect(await sending).toBe(true);
  expect(onServer()).toEqual(['1.jpg', '2.jpg', '3.jpg']);
});

it('checks the login for the next picture meanwhile, and once more after a failure', async () => {
  const calls = () => server.calls.map(({ call }) => call);
  const before = calls().length;
  server.fail('uploaddatei', { kind: 'errorBefore' });
  await expect(send()).rejects.toThrow();
  const counted = (name: string) =>
    calls()
      .slice(before)
      .filter((call) => call === name).length;
  expect([counted('testConnection'), counted('uploaddatei')]).toEqual([4, 3]);
});

it('lets no single picture hold back the others', async () => {
  await TestBed.inject(Files).removeFile('Tarvo/raeume/r1000000/1.jpg');
  server.fail('uploaddatei', { kind: 'errorBefore' });
  const alert = vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  await expect(send()).rejects.toThrow('Fehler bei Bilder hochladen');
  expect(onServer()).toEqual(['3.jpg']);
  expect(await onDevice()).toEqual(['2.jpg']);
  expect(alert).toHaveBeenCalledWith(
    expect.stringContaining('nicht hochgeladen sind: 1'),
    'Achtung!',
  );
  expect(await send()).toBe(true);
});

it.each([
  ['errorBefore', 'versuchen Sie es wieder<br>Interner Fehler'],
  ['cutRequest', 'versuchen Sie es wieder'],
] as const)('tells after %s what the server said, if anything', async (kind, text) => {
  server.fail('uploaddatei', { kind }, 2);
  const alert = vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  await upload.nurbilderhochladen(await due()).catch((error) => upload.tell(error));
  expect(alert.mock.calls).toEqual([[expect.stringMatching(new RegExp(`${text}$`))]]);
});

it('says that all have arrived only when none was missing', async () => {
  await TestBed.inject(Files).removeFile('Tarvo/raeume/r1000000/1.jpg');
  vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  const done = vi.spyOn(overlays, 'presentDone');
  const [missing, second, third] = await due();
  expect(await upload.nurbilderhochladen([missing, second])).toBe(true);
  await upload.tellSent();
  expect(done).not.toHaveBeenCalled();
  await upload.nurbilderhochladen([third]);
  await upload.tellSent();
  expect(done).toHaveBeenCalledOnce();
});

it('leaves the photos of a floor with it when it goes up', async () => {
  await insertPlaces(db);
  await addPhoto(db, TestBed.inject(Files), 'etagen', C);
  await db.query(qb.updateTable('vrk_raumbuch').set({ bilder: 1 }).where('id', '=', C));
  const [{ neuID: id }] = await TestBed.inject(PlaceSender).send('raeume', [C], { mark: 0 });
  expect(await bildertasks(db, 'etagen')).toEqual([]);
  const floors = { pfad: 'etagen', id, onlineid: id, objekt_id: 0, itemid: 0 } as const;
  expect(await pictures.list(floors)).toHaveLength(1);
  const count = qb.selectFrom('vrk_raumbuch').select('bilder').where('id', '=', id);
  expect((await db.query(count)).rows).toEqual([{ bilder: 1 }]);
});
