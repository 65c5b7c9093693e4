import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { answering } from '../../../../testing/answers';
import { A, addPhoto, B, insertPlaces } from '../../../../testing/places';
import { signedIn } from '../../../../testing/server';
import { listening } from '../../../../testing/told';
import { Files } from '../../../platform/files';
import { DbService } from '../../db/db.service';
import { bildertasksfor } from '../../pictures/queue';
import { PlaceSender } from '../../places/sync/sender.service';
import { OverlaysService } from '../../screen/overlays.service';
import { SharedService } from '../../state/shared.service';
import type { Freight } from './freight';
import { UploadRoad } from './upload-road.service';

let server: TrialServer;
let road: UploadRoad;
let asked: string[];
let answer: boolean;
let told: string[];
let done: (readonly number[])[];
/** An object that was made on this device, with its rooms and a photo. */
let freight: Freight;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  const db = TestBed.inject(DbService);
  await insertPlaces(db);
  await addPhoto(db, TestBed.inject(Files), 'raeume', B);
  road = TestBed.inject(UploadRoad);
  [asked, told, done] = [[], [], []];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'confirm').mockImplementation(async (text) => asked.push(text) > 0 && answer);
  listening(told);

  const upload = TestBed.inject(PlaceSender);
  freight = {
    text: 'GENERAL.ALERTS.upload.objects',
    lock: 'objekt',
    sends: async () => ({ objekte: [A] }),
    incomplete: 'Trotzdem freigeben?',
    load: async () => ({
      pictures: await bildertasksfor(db, 'objekte', 'objekt_id', [A]),
      tasks: 3,
      records: async ({ results }) => {
        const free = (await upload.send('objekte', [A], { results })).map(({ neuID }) => neuID);
        const rooms = await upload.send('raeume', { objekte: free }, { results });
        return { count: 1 + rooms.length, free };
      },
    }),
    done: async (ids) => done.push(ids),
  };
});
afterEach(() => server.close());

/** Whether the end needs no answer. */
const inTheBar = () => vi.mocked(TestBed.inject(OverlaysService).presentDone).mock.calls.length > 0;

const calls = () => server.calls.map(({ call }) => call);

it('starts at once without a question, counts the steps, and goes on after the release', async () => {
  const { taskStep, tasks } = TestBed.inject(SharedService);
  expect(await road.go(freight)).toBe(true);
  expect(asked).toEqual([]);
  expect([told, inTheBar()]).toEqual([['4 Einträge sind hochgeladen.'], true]);
  expect(done).toEqual([[server.rows('vrk_objekte').at(-1)!.id]]);
  expect(calls().slice(-2)).toEqual(['testConnection', 'uploaddatei']);
  // the object, its rooms, and the photo
  expect([taskStep(), tasks()]).toEqual([3, 3]);
});

it('asks all the same before the server gets what it may have already', async () => {
  asked = answering(() => 'hier lassen');
  server.fail('daUpload', { kind: 'errorAfter' });
  await road.go(freight);
  await road.go(freight);
  expect(asked).toEqual([expect.stringMatching(/keine klare Antwort.*: Objekt OH$/)]);
  expect(server.rows('vrk_objekte').filter(({ name }) => name === "O'Hara")).toHaveLength(1);
  expect([told.length, inTheBar()]).toEqual([2, false]);
});

it('waits once where the server can not be reached, and says that all is still here', async () => {
  server.fail('testConnection', { kind: 'cutRequest' }, Infinity);
  const before = calls().length;
  expect(await road.go(freight)).toBe(false);
  const tried = calls().slice(before);
  expect(tried.filter((call) => call === 'testConnection')).toHaveLength(1);
  expect(told).toEqual([expect.stringMatching(/^Die Einträge sind noch.* nicht erreichbar/)]);
});

it.each([true, false])('asks whether to release what is incomplete: %s', async (yes) => {
  answer = yes;
  server.fail('daUpload', { kind: 'slow', ms: 0 }, 2);
  server.fail('daUpload', { kind: 'omits', id: B });
  await road.go(freight);
  expect(asked).toEqual([expect.stringMatching(/: Raum Heizung<br><br>Trotzdem freigeben\?$/)]);
  expect(told).toEqual(['3 Einträge sind hochgeladen. Was fehlt, ist noch auf dem Gerät.']);
  expect([done.length, calls().includes('setAppNull')]).toEqual([Number(yes), yes]);
});

it('sends no photos after a refused release, says so, and leaves nothing to go up again', async () => {
  server.fail('setAppNull', { kind: 'errorBefore' });
  expect(await road.go(freight)).toBe(false);
  expect(told[0]).toMatch(
    /Was fehlt, ist noch auf dem Gerät.*Nicht alle Fotos dazu.*Die Objekte konnten nicht entsperrt werden: Interner Fehler$/,
  );
  expect([done.length, server.photos(), inTheBar()]).toEqual([1, [], false]);
});

it('tells what the server said about a photo that it refused', async () => {
  server.fail('uploaddatei', { kind: 'errorBefore' });
  expect(await road.go(freight)).toBe(false);
  expect(told).toEqual([expect.stringMatching(/versuchen Sie es wieder<br>Interner Fehler$/)]);
});

it('leaves no progress on the screen that a tap beside the last message has shown again', async () => {
  const overlays = TestBed.inject(OverlaysService);
  vi.mocked(overlays.presentDone).mockImplementation(async () => void road.busy());
  await road.go(freight);
  expect(overlays.progressShown()).toBe(false);
});
