import { TestBed } from '@angular/core/testing';

import { version } from '../../../../../../package.json';
import type { Fault } from '../../../../../../server/faults';
import type { TrialServer } from '../../../../../../server/server';
import { A } from '../../../../../testing/places';
import { danglingReferences } from '../../../../../testing/references';
import { insert } from '../../../../../testing/rows';
import { signedIn } from '../../../../../testing/server';
import { addUnsentWork, ALL_PIECES, unsentWork } from '../../../../../testing/unsent-work';
import { Files } from '../../../../platform/files';
import { DbService } from '../../../../services/db/db.service';
import { columnsOf, INDEXES, TABLE_NAMES } from '../../../../services/db/schema';
import { qb } from '../../../../services/db/statements';
import { ModuleService } from '../../../../services/modules/module.service';
import { PlaceSender } from '../../../../services/places/sync/sender.service';
import { OverlaysService } from '../../../../services/screen/overlays.service';
import { Server } from '../../../../services/server/call';
import { AccountDownload } from './account-download.service';

let server: TrialServer;
let db: DbService;
let files: Files;
let download: AccountDownload;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
  download = TestBed.inject(AccountDownload);
  await db.query(
    qb
      .insertInto('lokal_users')
      .values({ username: 'krause', password: 'stored', url: server.url }),
  );
  await download.run();
});
afterEach(() => server.close());

async function sql<Row>(text: string): Promise<Row[]> {
  return (await db.query<Row>({ sql: text, parameters: [] })).rows;
}

const counts = () =>
  sql(`SELECT (SELECT count(*) FROM vrk_categories) AS categories,
    (SELECT count(*) FROM vrk_anlagen) AS installations,
    (SELECT count(*) FROM vrk_spezifikation_value_anlagen) AS field_values,
    (SELECT userid FROM lokal_users) AS userid`);

const offline = 'Der Server ist nicht erreichbar.';
const fault = (call: Parameters<TrialServer['fail']>[0], kind: Fault['kind']) => () =>
  server.fail(call, { kind });

/** The next answer with the account holds this in place of its own. */
function answerWith(change: Record<string, unknown>): void {
  const calls = TestBed.inject(Server);
  const ask = calls.blob.bind(calls);
  vi.spyOn(calls, 'blob').mockImplementationOnce(async (...call) => {
    const account = JSON.parse(await (await ask(...call)).text());
    return new Blob([JSON.stringify({ ...account, ...change })]);
  });
}

const agree = (agreed: boolean) =>
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValueOnce(agreed);

it.each<[string, () => unknown, message: string | RegExp]>([
  ['is behind the login page of a Wi-Fi', fault('testConnection', 'loginPage'), 'Antwort'],
  ['is refused', fault('testConnection', 'unknownToken'), 'Ihre Anmeldung ist abgelaufen'],
  ['loses the network while work goes up', fault('daUpload', 'cutRequest'), 'Internet'],
  [
    'has no room for the work',
    () => vi.spyOn(files, 'write').mockRejectedValueOnce(new Error('QuotaExceededError')),
    'kein Speicherplatz',
  ],
  ['loses the network while the account comes', fault('loadDB', 'cutReply'), offline],
  ['gets a login page for the account', fault('loadDB', 'loginPage'), 'Antwort'],
  ['is refused the account', fault('loadDB', 'unknownToken'), 'Ihre Anmeldung ist abgelaufen'],
  ['gets an empty account', fault('loadDB', 'emptyReply'), 'Antwort'],
  ['gets a text in place of a list', () => answerWith({ anlagen: 'Fehler' }), '(anlagen)'],
  ['gets a list of no records', () => answerWith({ raum: [null], geb: {} }), '(raum, geb)'],
  [
    'gets components alone, and the user refuses them',
    () => {
      answerWith({ anlagen: null });
      agree(false);
    },
    'bleibt alles, wie es war',
  ],
  [
    'has no room for the account',
    async () => {
      // the account on the device becomes smaller than the one that comes
      await sql('DELETE FROM vrk_spezifikation_value_anlagen WHERE online_id > 0');
      for (const { name } of INDEXES) await sql(`DROP INDEX ${name}`);
      await sql('VACUUM');
      const [{ page_count }] = await sql<{ page_count: number }>('PRAGMA page_count');
      await sql(`PRAGMA max_page_count = ${page_count}`);
    },
    'kein Speicherplatz',
  ],
])('keeps account and work when it %s', async (_, breakIt, message) => {
  await addUnsentWork(db, files);
  await breakIt();
  const before = await counts();
  await expect(download.run()).rejects.toThrow(message);
  expect(await unsentWork(db)).toEqual(ALL_PIECES);
  expect(await counts()).toEqual(before);

  server.heal();
  await sql('PRAGMA max_page_count = 1000000');
  await download.run();
  expect(await unsentWork(db)).toEqual(ALL_PIECES);
  expect(await danglingReferences(db)).toEqual([]);
  const sent = server.rows('vrk_anlagen').filter(({ name }) => name === 'new installation');
  expect(sent).toHaveLength(1);
});

it('takes a missing list for an empty one, and components without installations if told', async () => {
  answerWith({ tipps: null, ticketkatalog: undefined });
  await download.run();
  const ask = agree(true);
  answerWith({ anlagen: null });
  await download.run();
  expect(ask.mock.lastCall![0]).toMatch(/Bauteile ohne ihre Anlage geschickt \([1-9]/);
  expect(await counts()).toMatchObject([{ installations: 0 }]);
  // who has agreed once isn't asked about the same ones again
  answerWith({ anlagen: null });
  await download.run();
  expect(ask).toHaveBeenCalledTimes(1);
});

it('names the work that the server does not take, and keeps it through the download', async () => {
  await addUnsentWork(db, files);
  const ofRoom = `vrk_spezifikation_value_raum
    WHERE target_id = (SELECT id FROM vrk_raumbuch WHERE bezeichnung = 'changed room')`;
  const fields = () => sql(`SELECT spez_id, value FROM ${ofRoom} ORDER BY spez_id`);
  await sql(
    `UPDATE ${ofRoom.replace(' WHERE', " SET value = '' WHERE")} AND value NOT LIKE 'field%'`,
  );
  const entered = await fields();
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  server.fail('daUpload', { kind: 'errorBefore' }, Infinity);
  await download.run();
  expect(told.mock.calls.map(([text]) => text)).toEqual([
    expect.stringMatching(
      /^Nicht alles .*Interner Fehler.*: Objekt .*, Gebäude building without rooms, Raum changed room, Anlage new/,
    ),
  ]);
  expect(server.calls.at(-1)?.call).toBe('loadDB');
  expect(await unsentWork(db)).toEqual(ALL_PIECES);
  // what was emptied stays so
  expect(await fields()).toEqual(entered);
  expect(entered).toContainEqual(expect.objectContaining({ value: '' }));
  expect(await danglingReferences(db)).toEqual([]);
});

it('keeps what the server does not know of its records', async () => {
  await addUnsentWork(db, files);
  await sql('UPDATE vrk_druckerkonf SET aktiv = id = (SELECT max(id) FROM vrk_druckerkonf)');
  await sql("UPDATE lokal_users SET appv_version = '0.0.0', module = '', userid = 0");
  await sql("UPDATE vrk_raumbuch SET bilder = 2 WHERE bezeichnung = 'changed room'");
  await sql('UPDATE vrk_anlagen_teile SET bilder = 3 WHERE id = 1');
  await download.run();
  expect(
    await sql(`SELECT
      (SELECT in_bearbeitung FROM vrk_raumbuch WHERE bezeichnung = 'changed room') AS room,
      (SELECT bilder FROM vrk_raumbuch WHERE bezeichnung = 'changed room') AS photos,
      (SELECT bilder FROM vrk_anlagen_teile WHERE id = 1) AS more_photos,
      (SELECT in_bearbeitung FROM vrk_anlagen WHERE name = 'new installation') AS installation,
      (SELECT id = (SELECT max(id) FROM vrk_druckerkonf) FROM vrk_druckerkonf WHERE aktiv) AS layout,
      userid, isadmin, module LIKE '%anlagen%' AS module, appv_version FROM lokal_users`),
  ).toEqual([
    {
      room: 1,
      photos: 2,
      more_photos: 3,
      installation: 1,
      layout: 1,
      userid: 1,
      isadmin: 1,
      module: 1,
      appv_version: version,
    },
  ]);
  // pages that open before the menu was shown link to other modules too
  expect(TestBed.inject(ModuleService).module()).toContain('aktivitaeten');
});

it('keeps all work after an update that has brought a column to every table', async () => {
  await addUnsentWork(db, files);
  for (const table of TABLE_NAMES) {
    // counted round, the eighth column is no key that anything needs, and holds none of the work
    const columns = columnsOf(table);
    await sql(`ALTER TABLE ${table} DROP COLUMN "${columns[7 % columns.length]}"`).catch(() => []);
  }
  expect(await db.createMissing()).toBe(false);
  await download.run();
  expect(await unsentWork(db)).toEqual(ALL_PIECES);
  expect(await db.createMissing()).toBe(true);
});

it('keeps what is stored while the account is on its way', async () => {
  const [{ id }] = await sql<{ id: number }>('SELECT max(id) AS id FROM vrk_raumbuch');
  await sql(
    `UPDATE vrk_raumbuch SET bezeichnung = 'changed room', in_bearbeitung = 1 WHERE id = ${id}`,
  );
  const calls = TestBed.inject(Server);
  const ask = calls.blob.bind(calls);
  let upload: Promise<unknown> | undefined;
  vi.spyOn(calls, 'blob').mockImplementationOnce(async (...call) => {
    await insert(db, 'vrk_stoerung', { id: A, beschreibung: 'fault' });
    // the account comes without the room, which counts as unchanged once it is sent
    upload = TestBed.inject(PlaceSender).send('raeume', [id], { mark: 0 });
    const account = await ask(...call);
    await new Promise((resolve) => setTimeout(resolve, 100));
    return account;
  });
  await download.run();
  await upload;
  expect(await unsentWork(db)).toEqual(['changed room', 'fault']);
});
