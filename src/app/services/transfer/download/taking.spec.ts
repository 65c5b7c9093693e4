import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import { colleague } from '../../../../../e2e/colleague';
import type { TrialServer } from '../../../../../server/server';
import { downloadPlaces } from '../../../../testing/downloaded';
import { signedIn } from '../../../../testing/server';
import { aktDownload } from '../../../pages/akt/transfer/akt-download';
import { meterDownload } from '../../../pages/en/en-download';
import { equipmentDownload } from '../../../pages/eq/eq-download';
import { inventoryDownload } from '../../../pages/inventur/inventur-download';
import { mglDownload } from '../../../pages/mst/mgl/mgl-download';
import { mnDownload } from '../../../pages/mst/mn/mn-download';
import { stoDownload } from '../../../pages/mst/sto/sto-download';
import { ticketDownload } from '../../../pages/mst/ticket/ticket-download';
import { qcDownload } from '../../../pages/qc/transfer/qc-download';
import { qsDownload } from '../../../pages/qs/transfer/qs-download';
import { zbDownload } from '../../../pages/zb/transfer/zb-download';
import { DbService } from '../../db/db.service';
import { OverlaysService } from '../../screen/overlays.service';
import { type LockKind, Locks } from '../../server/locks';
import { type DownloadKind, DownloadSearch, type Found } from './download-search';

let server: TrialServer;
let db: DbService;
let call: Awaited<ReturnType<typeof colleague>>;
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  call = await colleague(server);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
  await downloadPlaces(server, db);
});
afterEach(() => server.close());

const nothing = () => undefined;

/** How each module searches, and by which column it knows the server's records. */
const KINDS: readonly [LockKind, () => unknown, string, string, object?][] = [
  ['sto', stoDownload, 'vrk_stoerung', 'online_id'],
  ['mgl', mglDownload, 'vrk_mangel', 'online_id'],
  ['ticket', ticketDownload, 'vrk_ticket', 'online_id'],
  ['mn', mnDownload, 'vrk_massnahmen', 'online_id'],
  ['energie', () => meterDownload({ info: nothing, act: nothing }), 'vrk_energie', 'online_id'],
  ['eq', () => equipmentDownload(nothing), 'vrk_equipment', 'online_id'],
  ['inventur', inventoryDownload, 'vrk_equipment_inventur', 'id'],
  ['akt', aktDownload, 'vrk_aktivitaeten', 'akt_id'],
  ['qc', qcDownload, 'vrk_raumbuch_quickcheck', 'id'],
  ['zb', zbDownload, 'vrk_zustandsbewertung', 'zb_id'],
];

async function opened(make: () => unknown) {
  const search = TestBed.runInInjectionContext(
    () => new DownloadSearch(make() as DownloadKind<Found, Record<string, number | string>>),
  );
  const { filter, find } = search.kind;
  if ('objekt_id' in filter()) {
    const [{ objekt_id }] = server.rows('vrk_energie');
    const wanted = search.kind.lock === 'energie' ? objekt_id : filter()['objekt_id'];
    filter.update((old) => ({ ...old, objekt_id: wanted }));
  }
  const found = (await find.call(search.kind, filter())).filter(({ list }) => list === 0);
  search.rows.set(found.slice(0, 2).map((row) => ({ ...row, selected: true })));
  expect(search.selected()).toBe(2);
  return search;
}

const here = async (table: string, column: string) =>
  (
    await db.query<{ id: number }>({ sql: `SELECT ${column} AS id FROM ${table}`, parameters: [] })
  ).rows.map(({ id }) => id);
const heldFor = async (typ: LockKind, ids: readonly number[]) =>
  ((await call('checkSperrung', { data1: ids }, `&typ=${typ}`)) as string[]).map(Number);

it.each(KINDS)(
  'names the "%s" that a colleague has, and takes the other',
  async (typ, make, ...at) => {
    const search = await opened(make);
    const [first, second] = search.rows();
    await call('blockMstIds', { data1: [first.id] }, `&typ=${typ}`);
    expect(await search.download()).toBe(true);
    expect(told).toEqual([expect.stringMatching(/^Nicht heruntergeladen, weil jemand anders/)]);
    const [table, column] = at as string[];
    expect(await here(table, column)).toEqual([second.id]);
    expect(await heldFor(typ, [first.id, second.id])).toEqual([second.id]);
  },
);

it.each([
  ['checkSperrung', 'errorBefore'],
  ['blockMstIds', 'errorBefore'],
  ['blockMstIds', 'cutReply'],
  ['downloadMst', 'cutReply'],
] as const)('keeps nothing, and nobody out, after %s with %s', async (name, kind) => {
  const search = await opened(stoDownload);
  const ids = search.rows().map(({ id }) => id);
  server.fail(name, { kind });
  expect(await search.download()).toBe(false);
  expect([told.length, await here('vrk_stoerung', 'id')]).toEqual([1, []]);
  await vi.waitFor(async () => expect(await heldFor('sto', ids)).toEqual([]));

  expect(await search.download()).toBe(true);
  expect((await heldFor('sto', ids)).sort()).toEqual(ids.sort());
});

it('leaves what was entered here alone when somebody else has the record by now', async () => {
  const search = await opened(stoDownload);
  const rows = search.rows();
  await search.download();
  await db.query({ sql: "UPDATE vrk_stoerung SET beschreibung = 'Mein Text'", parameters: [] });
  const ids = rows.map(({ id }) => id);
  await TestBed.inject(Locks).release('sto', ids);
  await call('blockMstIds', { data1: ids }, '&typ=sto');
  search.rows.set(rows);
  expect(await search.download()).toBe(false);
  expect(told).toEqual([expect.stringContaining(rows[1].title)]);
  expect(await here('vrk_stoerung', 'beschreibung')).toEqual(['Mein Text', 'Mein Text']);
});

it('fetches a service check once it is locked, with what was answered until then', async () => {
  const search = await opened(qsDownload);
  const [first] = search.rows();
  search.rows.set([first]);
  expect(await search.download()).toBe(true);
  const calls = server.calls.map((each) => each.call).filter((each) => each !== 'testConnection');
  const [fetched, locked] = ['downloadPakete', 'set_paketoffline'].map((each) =>
    calls.lastIndexOf(each as never),
  );
  expect(fetched).toBeGreaterThan(locked);
  const checks = await here('vrk_audits', 'id');
  expect(await heldFor('qs', checks)).toEqual(checks);
});
