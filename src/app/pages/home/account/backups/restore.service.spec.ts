import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../../server/server';
import { insert } from '../../../../../testing/rows';
import { signedIn } from '../../../../../testing/server';
import { Store } from '../../../../platform/store';
import { DbService } from '../../../../services/db/db.service';
import { dump, getTabellen } from '../../../../services/db/dump';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { Server } from '../../../../services/server/call';
import { getlastID } from '../../../../services/server/ids';
import { AppStart } from '../../../../services/start/app-start.service';
import { ToolsService } from '../../../../services/state/tools.service';
import { UnclearAnswers } from '../../../../services/transfer/before/unclear-answers.service';
import { Backups } from './backups.service';
import { Restore } from './restore.service';

let server: TrialServer;
let db: DbService;
let restore: Restore;
/** What the user read. */
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  const overlays = TestBed.inject(OverlaysService);
  told = [];
  vi.spyOn(overlays, 'choose').mockImplementation(async (text) => void told.push(text));
  vi.spyOn(overlays, 'presentAlert').mockResolvedValue();
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);
  db = TestBed.inject(DbService);
  restore = TestBed.inject(Restore);
  await insert(db, 'lokal_users', {
    username: 'krause',
    password: 'stored',
    userid: 2,
    pfad: 'file:///here/',
  });
  await insert(db, 'vrk_config', { key: 'rechte', value: '{"anlagen":[7]}' });
  await insert(db, 'vrk_stoerung', { id: 1000004, beschreibung: "Tür 'Süd' klemmt" });
  await insert(db, 'vrk_spezifikation_value_anlagen', { target_id: 1, value: '' });
  await insert(db, 'vrk_lastids', { tabelle: 'vrk_stoerung', lastid: 1000000 });
});
afterEach(() => server.close());

const everything = async () =>
  (
    await dump(
      db,
      [...(await getTabellen(db)).keys()].map((table) => ({ table })),
    )
  ).text();

async function sent(): Promise<Blob> {
  expect(await TestBed.inject(Backups).backupsenden()).toBe(true);
  const calls = TestBed.inject(Server);
  const [{ name, file }] = await calls.call<{ name: string; file: string }[]>('loadBackups');
  expect(name).toMatch(/^bkp_krause_\d+\.json$/);
  return calls.blob('getBackup', { f: file });
}

it('puts a sent backup back, for the login and the folder of this device', async () => {
  await insert(db, 'bilder_protokoll', {
    pfad: 'Tarvo/eqbilder/e1',
    fname: 'of the old phone.jpg',
  });
  await insert(db, 'lokal_notes', { kind: 'stoerungen', record_id: 1000004, note: 'unclear' });
  await insert(db, 'lokal_locks', { typ: 'sto', online_id: 7 });
  const events = [
    { user: 'krause', text: 'own event' },
    { user: 'weber', text: 'signed in elsewhere' },
  ];
  await insert(db, 'vrk_protokoll', ...events);
  const backup = await sent();
  const text = await backup.text();
  expect(text).not.toContain(TestBed.inject(Store).get('token'));
  expect(text).toContain('own event');
  expect(text).not.toContain('weber');

  for (const table of ['vrk_stoerung', 'lokal_notes'])
    await db.query({ sql: `DELETE FROM ${table}`, parameters: [] });
  await db.query({ sql: 'UPDATE lokal_locks SET online_id = 8', parameters: [] });
  await db.query({ sql: "UPDATE lokal_users SET pfad = 'file:///there/'", parameters: [] });
  await insert(db, 'vrk_mangel', { bezeichnung: 'newer than the backup' });
  expect(await restore.vollrestore(backup)).toBe(true);
  const said = vi.mocked(TestBed.inject(OverlaysService).presentAlert).mock.lastCall![0];
  expect(said).toMatch(
    /alles von dort hoch und nichts von diesem.*noch nicht auf dem Server: 1\.$/,
  );

  const { rows } = await db.query({
    sql: `SELECT beschreibung, (SELECT count(*) FROM vrk_mangel) AS newer,
        (SELECT count(*) FROM sqlite_sequence WHERE name = 'vrk_stoerung') AS counters,
        (SELECT pfad FROM lokal_users) AS pfad, (SELECT note FROM lokal_notes) AS note,
        (SELECT online_id FROM lokal_locks) AS locked FROM vrk_stoerung`,
    parameters: [],
  });
  const pfad = 'file:///there/';
  expect(rows).toEqual([
    // the server still keeps for this device what it did before
    { beschreibung: "Tür 'Süd' klemmt", newer: 0, counters: 1, pfad, note: 'unclear', locked: 8 },
  ]);
  expect(await getlastID(db, 'vrk_stoerung')).toBe(1000005);
  const tools = TestBed.inject(ToolsService);
  expect([tools.userId(), tools.objekteRechte()]).toEqual([2, { anlagen: [7] }]);
});

it("keeps the login of support through a restart with somebody else's backup", async () => {
  const text = await (await sent()).text();
  const store = TestBed.inject(Store);
  const token = store.get('token');
  const ofOther = text.replace('"username":"krause"', '"username":"weber"');
  expect(await restore.vollrestore(new Blob([ofOther]))).toBe(true);
  await TestBed.inject(AppStart).start();
  expect([store.get('usr'), store.get('token')]).toEqual(['weber', token]);
});

it('takes new records of a backup for unclear: they may have gone up since', async () => {
  const backup = await sent();
  expect(await restore.vollrestore(backup)).toBe(true);
  const open = await TestBed.inject(UnclearAnswers).among({ stoerungen: [1000004] });
  expect(open).toMatchObject([{ id: 1000004 }]);
});

it('puts back a backup from before an update, which lacks columns that are required now', async () => {
  await insert(db, 'vrk_mangel', { bezeichnung: 'Riss', status: 3 });
  const text = (await (await sent()).text()).replace(/"(status|edit_time)":[^,}]*,/g, '');
  expect(await restore.vollrestore(new Blob([text]))).toBe(true);
  const { rows } = await db.query({
    sql: 'SELECT beschreibung, edit_time, bezeichnung, M.status FROM vrk_stoerung, vrk_mangel M',
    parameters: [],
  });
  const fault = { beschreibung: "Tür 'Süd' klemmt", edit_time: '' };
  expect(rows).toEqual([{ ...fault, bezeichnung: 'Riss', status: 0 }]);
});

const user = { lokal_users: [{ username: 'x', password: 'x', url: 'x' }] };

it.each([
  ['a page of a Wi-Fi', '<html>', 'beschädigt'],
  ['half a file', '[{"lokal_users":[{"username":', 'beschädigt'],
  ['a text for rows', JSON.stringify([user, { vrk_stoerung: 'x' }]), 'beschädigt'],
  ['an empty list', '[]', 'kein Backup'],
  ['a picture queue', '[{"bilder_protokoll":[]}]', 'kein Backup'],
  ['an unknown table', JSON.stringify([user, { 'x"; DROP TABLE y': [] }]), 'DROP TABLE y'],
  ['an unknown column', JSON.stringify([user, { vrk_config: [{ 'key") --': 1 }] }]), 'key'],
  ['rows that no table takes', JSON.stringify([user, { vrk_config: [{ key: null }] }]), 'NOT NULL'],
])('changes nothing for %s and says why', async (_, text, reason) => {
  const before = await everything();
  expect(await restore.vollrestore(new Blob([text]))).toBe(false);
  expect(told.at(-1)).toContain(reason);
  expect(await everything()).toBe(before);
});

it('asks before unsent work is lost, and names it', async () => {
  const ask = vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(false);
  await insert(db, 'vrk_equipment_inventur', { ok: 1 }, { ok: 2 });
  const before = await everything();
  expect(await restore.vollrestore(new Blob([JSON.stringify([user])]))).toBe(false);
  expect(ask.mock.lastCall![0]).toContain('Störungen\u00a0(1), Inventuren\u00a0(2)');
  expect(await everything()).toBe(before);
});
