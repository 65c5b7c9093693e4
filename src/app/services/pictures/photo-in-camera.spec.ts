import type { RestoredListenerEvent } from '@capacitor/app';
import { Capacitor, WebPlugin } from '@capacitor/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insert } from '../../../testing/rows';
import { Camera } from '../../platform/camera';
import { Files } from '../../platform/files';
import { Store } from '../../platform/store';
import { DbService } from '../db/db.service';
import type { TableName } from '../db/schema';
import { qb } from '../db/statements';
import { OverlaysService } from '../screen/overlays.service';
import { ModuleStart } from '../start/module-start.service';
import { ToolsService } from '../state/tools.service';
import type { PictureOwner } from './kinds';
import { PhotoInCamera } from './photo-in-camera';

const PHOTO = { success: true, data: { path: 'shot.jpg' } };

let db: DbService;
let files: Files;
let told: string[];

beforeEach(async () => {
  vi.spyOn(Capacitor, 'getPlatform').mockReturnValue('android');
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideFiles(), provideTranslateService()],
  });
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
  await files.write('shot.jpg', 'photo');
  told = [];
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
    told.push(text);
  });
});
afterEach(() => vi.restoreAllMocks());

/** The app ends in the camera, and its next start is given what came of it. */
async function restart(
  owner: PictureOwner,
  slot: string,
  result: Partial<RestoredListenerEvent>,
): Promise<void> {
  vi.spyOn(TestBed.inject(Camera), 'take').mockReturnValue(new Promise(() => undefined));
  void TestBed.inject(PhotoInCamera).take(owner, slot, 100, async () => undefined);
  await vi.waitFor(() => expect(TestBed.inject(Camera).take).toHaveBeenCalled());
  await TestBed.inject(Store).load();

  const event = { pluginId: 'Camera', methodName: 'getPhoto', ...result };
  vi.spyOn(WebPlugin.prototype, 'addListener').mockImplementation(async (name, report) => {
    if (name === 'appRestoredResult') report(event);
    return { remove: async () => undefined };
  });
  await TestBed.inject(ModuleStart).start();
}

const room = { pfad: 'raeume', id: 64, onlineid: 64, objekt_id: 3, itemid: 0 } as const;
const check = { objekt_id: 5, id: 7, itemid: 0 };

it.each<[PictureOwner, TableName, Record<string, unknown>, Record<string, unknown>]>([
  [room, 'vrk_raumbuch', { id: 64, objekt_id: 3 }, { bilder: 1, in_bearbeitung: 1 }],
  [
    { ...check, pfad: 'fragenbilder', onlineid: -1 },
    'vrk_audit_questions',
    { auditid: 5, questid: 7, punkte: 1, bemerkung: 'Riss', fail: 1 },
    { bilder: 1, fail: 0 },
  ],
  [
    { ...check, pfad: 'fragenbilder', onlineid: 2 },
    'vrk_audit_questions_dup',
    { aid: 5, qid: 7, komponente: 2, punkte: 1, bemerkung: '', fail: 1 },
    { bilder: 1, fail: 1 },
  ],
  [
    { ...check, pfad: 'fragenbilderrb', onlineid: 70, itemid: 64 },
    'vrk_reinigung_questions',
    { aid: 5, questid: 7, raum_id: 64 },
    { bilder: 1 },
  ],
  [
    { ...check, pfad: 'txbilder', onlineid: 9, itemid: 2, part: true },
    'vrk_tx_questions',
    { tx_id: 9, txq_quest_id: 7, teil_id: 2 },
    { txq_bilder: 1 },
  ],
])('stores the photo for %o, and counts it', async (owner, table, row, counted) => {
  await insert(db, 'vrk_objekte', { id: 3 });
  const stufen = JSON.stringify([{ color: 'green' }, { color: 'red', pflicht: 1 }]);
  await insert(db, 'vrk_audits', { id: 5, stufen });
  TestBed.inject(ToolsService).config.set([{ key: 'qsfotobemerkungverpflichten', value: '1' }]);
  const ofAnother = Object.keys(row).filter((name) => name.endsWith('id'));
  await insert(db, table, row, Object.fromEntries(ofAnother.map((name) => [name, 99])));
  await restart(owner, '', PHOTO);
  await vi.waitFor(() => expect(told).toEqual(['MODALS.camera.restored']));
  const queued = await db.query(qb.selectFrom('bilder_protokoll').selectAll());
  const { pfad: tp, id: lokalid, onlineid, objekt_id, itemid } = owner;
  expect(queued.rows).toMatchObject([{ tp, lokalid, onlineid, objekt_id, itemid }]);
  const { pfad, fname } = queued.rows[0];
  expect(await (await files.read(`${pfad}/${fname}`)).text()).toBe('photo');
  const { rows } = await db.query(qb.selectFrom(table as 'vrk_raumbuch').selectAll());
  expect(rows).toMatchObject([counted, { [Object.keys(counted)[0]]: 0 }]);
});

it.each<[string, Partial<RestoredListenerEvent>, string[]]>([
  ['a cancelled camera', { error: { message: 'User cancelled photos app' } }, []],
  [
    'a broken photo',
    { error: { message: 'Unable to process image' } },
    ['MODALS.camera.notstored'],
  ],
  ['a lost photo', { ...PHOTO, data: { path: 'gone.jpg' } }, ['MODALS.camera.notstored']],
  ["another plugin's result", { ...PHOTO, pluginId: 'Scanner' }, []],
])('stores nothing after %s, and tells what went wrong', async (_name, result, texts) => {
  await restart(room, '3', { success: false, ...result });
  await vi.waitFor(() => expect(told).toEqual(texts));
  expect((await db.query(qb.selectFrom('bilder_protokoll').select('id'))).rows).toEqual([]);
});
