import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../../server/server';
import { insert } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { DbService } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { Pictures } from '../../../services/pictures/pictures.service';
import { noteHere } from '../../../services/records/server-notes';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { SharedService } from '../../../services/state/shared.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import { ModuleUpload } from '../../../services/transfer/modules/module-upload.service';
import { select } from '../../list/rows/selection';
import { stoDownload } from './sto-download';

type Fault = Row<'vrk_stoerung'>;

let server: TrialServer;
let db: DbService;
let search: ReturnType<typeof newSearch>;
let told: string[];
let asked: string[];
/** When asked, the user takes the server's state of a record. */
let replace: boolean;

const newSearch = () => new DownloadSearch(stoDownload());

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  search = TestBed.runInInjectionContext(newSearch);
  [told, asked, replace] = [[], [], false];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
  vi.spyOn(overlays, 'choose').mockImplementation(async (text) => {
    asked.push(text);
    return replace ? 1 : 0;
  });
});
afterEach(() => server.close());

/** Faults of the server that a search offers. */
async function offered(like: (fault: Fault) => boolean, count: number): Promise<Fault[]> {
  await search.find();
  const found = new Set(search.rows().map(({ id }) => id));
  const faults = server.rows('vrk_stoerung').filter((each) => found.has(each.id) && like(each));
  expect(faults.length).toBeGreaterThanOrEqual(count);
  return faults.slice(0, count);
}

async function tick(faults: readonly Fault[]): Promise<void> {
  await search.find();
  const ids = faults.map(({ id }) => id);
  select(
    search.rows,
    true,
    search.rows().filter(({ id }) => ids.includes(id)),
  );
}

async function download(faults: readonly Fault[]): Promise<boolean> {
  await tick(faults);
  return search.download();
}

const onDevice = async () =>
  (await db.query(qb.selectFrom('vrk_stoerung').selectAll().orderBy('id'))).rows;
const inFolder = async (path: string) =>
  (await TestBed.inject(Files).list(path)).map(({ name }) => name);
const lastCall = () => server.calls.at(-1)!.call;

it('takes a fault over, and the next search finds what was made of it', async () => {
  const [fault] = await offered(({ ref_id, bilder }) => ref_id > 0 && bilder === 2, 1);
  const values = server
    .rows('vrk_stoerungen_spez')
    .filter(({ target_id }) => target_id === fault.id);
  expect(await download([fault])).toBe(true);
  expect([told, search.opened()]).toEqual([[], false]);
  // should the app end during the photos, the fault is locked already
  const calls = server.calls.map(({ call }) => call).filter((call) => call !== 'testConnection');
  expect(calls.slice(-4)).toEqual(['blockMstIds', 'downloadMst', 'getImage', 'getImage']);

  const [{ id, ...stored }] = await onDevice();
  const { nr, beschreibung, geb_id, bilder, ref_id } = fault;
  expect(id).toBe(1000000);
  expect(stored).toMatchObject({ online_id: fault.id, nr, beschreibung, geb_id, bilder, ref_id });
  const entered = (await db.query(qb.selectFrom('vrk_stoerungen_spez').selectAll())).rows;
  expect(entered.map(({ target_id, value }) => [target_id, value])).toEqual(
    values.map(({ value }) => [id, value]),
  );
  // where the form of a quick check's fault looks for them
  const folder = `Tarvo/qcstobilder/q${id}`;
  expect(await inFolder(folder)).toEqual(['typenschild.png', 'uebersicht.png']);

  await db.query(qb.updateTable('vrk_stoerung').set({ beschreibung: 'Läuft wieder' }));
  await TestBed.inject(ModuleUpload).send('stoerungen', [id]);
  expect([await onDevice(), await inFolder(folder)]).toEqual([[], []]);
  await search.find();
  expect(search.rows().find((row) => row.id === fault.id)?.beschreibung).toBe('Läuft wieder');
});

it.each([false, true])('has one row for a fault that comes again; replaces it: %s', async (yes) => {
  const faults = await offered(() => true, 2);
  await download(faults);
  const [first, second] = await onDevice();
  const mine = qb.updateTable('vrk_stoerung').set({ beschreibung: 'Mein Text' });
  await db.query(mine.where('id', '=', first.id));

  replace = yes;
  expect(await download(faults)).toBe(true);
  // nobody is asked about the one that is the same
  expect(asked).toEqual([expect.stringMatching(/: \d+ - Mein Text$/)]);
  expect(await onDevice()).toEqual([yes ? first : { ...first, beschreibung: 'Mein Text' }, second]);
  expect(server.calls.filter(({ call }) => call === 'blockMstIds')).toHaveLength(2);
});

it('takes what a colleague has changed, though a photo was taken here', async () => {
  const faults = await offered(({ bilder, ref_id }) => bilder === 2 && !ref_id, 1);
  await download(faults);
  const [{ id, online_id }] = await onDevice();
  const owner = { pfad: 'stobilder', id, onlineid: online_id!, objekt_id: 0, itemid: 0 } as const;
  await TestBed.inject(Pictures).add(owner, new Blob(['mine']), 'mine.jpg');
  // the server has the newer text
  const old = qb.updateTable('vrk_stoerung').set({ beschreibung: 'Alter Text', bilder: 3 });
  await db.query(old);
  await noteHere(db, 'stoerungen', [id]);

  await download(faults);
  expect(asked).toEqual([]);
  const { beschreibung } = faults[0];
  expect(await onDevice()).toEqual([expect.objectContaining({ id, beschreibung, bilder: 3 })]);
  expect(await inFolder(`Tarvo/stobilder/s${id}`)).toContain('mine.jpg');
});

it.each<[string, (fault: Fault) => Promise<unknown>]>([
  ['an older version has brought here', () => db.query(qb.deleteFrom('lokal_notes'))],
  [
    'got another notifier here',
    () => db.query(qb.updateTable('vrk_stoerung').set({ st_melder2_id: '4' })),
  ],
  [
    'somebody has begun to change',
    ({ id }) => insert(db, 'lokal_unfinished', { kind: 'stoerungen', record_id: id }),
  ],
])('asks before it replaces a fault that %s', async (_, change) => {
  const faults = await offered(() => true, 1);
  await download(faults);
  const [before] = await onDevice();
  await change(before);
  const here = await onDevice();
  await download(faults);
  expect([asked.length, await onDevice()]).toEqual([1, here]);
});

it('says how many the server no longer has', async () => {
  const [fault] = await offered(() => true, 1);
  await tick([fault]);
  search.rows.update((rows) => [...rows, { ...rows[0], id: 99999, selected: true }]);
  expect(await search.download()).toBe(true);
  expect(told).toEqual([expect.stringContaining('hat 1 der gewählten Einträge nicht geschickt')]);
  expect((await onDevice()).map(({ online_id }) => online_id)).toEqual([fault.id]);
});

it.each(['cutReply', 'loginPage', 'errorBefore'] as const)(
  'goes on without a photo after %s, and gets it with the next download',
  async (kind) => {
    const faults = await offered(({ bilder, ref_id }) => bilder === 2 && !ref_id, 1);
    server.fail('getImage', { kind });
    expect(await download(faults)).toBe(true);
    expect(told).toEqual([expect.stringMatching(/^Nicht angekommene Fotos: 1/)]);

    await download(faults);
    const [{ id }] = await onDevice();
    expect(await inFolder(`Tarvo/stobilder/s${id}`)).toHaveLength(2);
    expect([told.length, asked]).toEqual([1, []]);
  },
);

it('waits no longer for photos than the user wants to', async () => {
  const faults = await offered(({ bilder }) => bilder === 2, 1);
  server.fail('getImage', { kind: 'slow', ms: 4000 }, 2);
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(TestBed.inject(SharedService), 'setstep').mockImplementation(
    () => void setTimeout(() => overlays.stopwait()),
  );
  expect(await download(faults)).toBe(true);
  expect(told).toEqual([expect.stringMatching(/^Nicht angekommene Fotos: 2/)]);
});

it('stores nothing of a reply that can not be stored as a whole', async () => {
  const withValues = new Set(server.rows('vrk_stoerungen_spez').map(({ target_id }) => target_id));
  const faults = await offered(({ id }) => withValues.has(id), 2);
  await db.query({
    sql: `CREATE TRIGGER spoilt BEFORE INSERT ON vrk_stoerungen_spez
      BEGIN SELECT RAISE(ABORT, 'spoilt'); END`,
    parameters: [],
  });
  vi.spyOn(console, 'error').mockReturnValue();
  expect(await download(faults)).toBe(false);
  expect([search.opened(), await onDevice()]).toEqual([true, []]);
  expect(told).toEqual([
    expect.stringMatching(/^Die Information wurde nicht gespeichert: .*spoilt/),
  ]);
  expect(lastCall()).toBe('downloadMst');
});

it('keeps what was found when the next search fails', async () => {
  await search.find();
  const found = search.rows();
  search.kind.filter.update((filter) => ({ ...filter, days: 0 }));
  await search.find();
  search.kind.filter.update((filter) => ({ ...filter, days: 5 }));
  server.fail('loadSto', { kind: 'errorBefore' });
  await search.find();
  expect(told).toEqual([
    expect.stringContaining('Sie müssen etwas bei'),
    expect.stringMatching(/^Fehler beim Download: /),
  ]);
  expect(search.rows()).toBe(found);
});
