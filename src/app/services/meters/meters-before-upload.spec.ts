import { TestBed } from '@angular/core/testing';

import { colleague } from '../../../../e2e/colleague';
import { day } from '../../../../server/portfolio/day';
import type { TrialServer } from '../../../../server/server';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../db/db.service';
import { Server } from '../server/call';
import { UnguardedRecords } from '../transfer/before/unguarded.service';
import { sentRecords } from '../transfer/download/sent-records';
import { ModuleUpload } from '../transfer/modules/module-upload.service';
import { UploadResults } from '../transfer/upload/upload-results';
import { meterDelivery } from './meter-delivery';
import { type Meter, saveMeter, saveReadings, storedMeter } from './meters';
import { newReading, type Reading, readingsIn } from './readings';

let server: TrialServer;
let db: DbService;
/** A meter of the whole stock, with the factor 10. */
let meter: Meter;
/** What it showed when the stock came. */
let last: number;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  const { id } = server.rows('vrk_energie').find(({ e_faktor }) => e_faktor === '10.00')!;
  await insert(db, 'vrk_spezifikationen', { id: 32, speztyp: 'energie' });
  const stock = meterDelivery(await sentRecords(TestBed.inject(Server), 'downloadEnergieAll'));
  await db.transaction((tx) => stock.store(tx, new Set()));
  await db.query({ sql: 'UPDATE vrk_energie SET online = 0', parameters: [] });
  meter = (await storedMeter(db, 'online_id', id))!;
  last = Math.max(...readingsIn(meter.verbrauch)!.map((each) => +each.ev_zaehlerstand));
});
afterEach(() => server.close());

const onServer = () => server.rows('vrk_energie').find(({ id }) => id === meter.online_id)!;
/** How far above the `last` one those since then are, and what was used. */
const since = (verbrauch: string | null) =>
  readingsIn(verbrauch)!
    .slice(readingsIn(meter.verbrauch)!.length)
    .map((each) => [+(+each.ev_zaehlerstand - last).toFixed(2), Number(each.dif)]);
const here = async () => (await storedMeter(db, 'id', meter.id))!;
const saveForm = async (entered: Partial<Meter>) =>
  saveMeter(db, { ...(await here()), ...entered }, async () => undefined);

/** Reads the meter so many days ago: what was used with `readmodus` 1, else what it shows above `last`. */
async function read(readmodus: 0 | 1, value: number, days: number): Promise<void> {
  const { verbrauch, e_faktor } = await here();
  const readings = readingsIn(verbrauch)!;
  const entry = {
    readmodus,
    ablesungtext: readmodus ? value : last + value,
    ablesungdatum: `${day(-days)}T08:00:00.000Z`,
    bemerkung: '',
  };
  const reading = newReading(readings, entry, e_faktor) as Reading;
  expect(reading).not.toHaveProperty('refused');
  await saveReadings(db, meter.id, JSON.stringify([...readings, reading]), true);
}

async function readThere(value: number, days: number): Promise<void> {
  const call = await colleague(server);
  const before = JSON.parse(onServer().verbrauch!) as Reading[];
  const dif = value - (+before.at(-1)!.ev_zaehlerstand - last);
  const reading = { id: 7, ev_datum: day(-days), ev_bemerkung: '', online_id: 7, dif };
  const verbrauch = { ...reading, ev_zaehlerstand: last + value };
  await call('uploadVerbrauchEnergie', { e_id: meter.online_id, verbrauch });
}

async function upload(): Promise<UploadResults> {
  const results = new UploadResults();
  await TestBed.inject(ModuleUpload).send('energie', [meter.id], { results });
  return results;
}

it.each([
  ['leaves the server its own values of a meter that was only read', false, 'Trafo 2', '20.00', 5],
  ['sends what was saved in the form of a meter', true, 'Neuer Name', '10.00', 10],
])('%s, and counts anew', async (_, saves, name, factor, used) => {
  await read(0, 50, 20);
  await read(1, 100, 10);
  if (saves) await saveForm({ e_bezeichnung: 'Neuer Name' });
  const call = await colleague(server);
  const { id, ...row } = onServer();
  const changed = { ...row, id, online_id: id, e_bezeichnung: 'Trafo 2', e_faktor: '20.00' };
  const spez = [{ target_id: id, spez_id: 32, value: 'Stadtwerke' }];
  await call('uploadEnergie', { eqs: [changed], spez });
  await readThere(30, 25);

  await upload();
  expect(onServer()).toMatchObject({ e_bezeichnung: name, e_faktor: factor });
  const values = server
    .rows('vrk_energie_spez')
    .filter((each) => each.target_id === meter.online_id && each.spez_id === 32);
  // before a form takes the place of it the user is asked
  expect(values.map(({ value }) => value)).toEqual(saves ? [] : ['Stadtwerke']);
  expect(since(onServer().verbrauch)).toEqual([
    [30, 30],
    [50, 20],
    [50 + used, used],
  ]);
  const sent = readingsIn(onServer().verbrauch)!.at(-1);
  for (const note of ['used', 'since', 'sent']) expect(sent).not.toHaveProperty(note);
});

describe('a meter that a colleague has read too', () => {
  it.each<[string, mine: [0 | 1, number], his: [number, number], number[][]]>([
    [
      'before, and lower',
      [0, 50],
      [30, 12],
      [
        [30, 30],
        [50, 20],
      ],
    ],
    ['with the same result', [0, 50], [50, 10], [[50, 50]]],
    [
      'while a consumption was entered for all the time',
      [1, 500],
      [30, 12],
      [
        [30, 30],
        [50, 20],
      ],
    ],
  ])('%s', async (_, [readmodus, value], his, expected) => {
    await read(readmodus, value, 10);
    await readThere(...his);
    expect((await upload()).complete).toBe(true);
    expect(since(onServer().verbrauch)).toEqual(expected);
  });

  it.each<[string, [number, number]]>([
    ['on the same day', [51, 10]],
    ['on the next day', [51, 9]],
    ['before, with a typing error', [1040, 12]],
  ])('%s: it stays with the reason until mine is gone', async (_, his) => {
    await read(0, 50, 10);
    await readThere(...his);
    const there = onServer().verbrauch;
    const [refused] = (await upload()).left;
    const date = (days: number) => day(-days).split('-').reverse().join('.');
    expect(refused).toMatchObject({
      is: 'refused',
      name: expect.stringMatching(
        `^${meter.e_datensammler} Stromzähler .*am ${date(10)}, dort .*am ${date(his[1])}`,
      ),
    });
    expect(onServer().verbrauch).toBe(there);
    const { verbrauch, in_bearbeitung } = (await here()) as Meter & { in_bearbeitung: number };
    expect(in_bearbeitung).toBe(1);
    expect(since(verbrauch).map(([value]) => value)).toEqual([his[0], 50]);

    const rest = readingsIn(verbrauch)!.filter((each) => Number(each.online_id));
    await saveReadings(db, meter.id, JSON.stringify(rest), false);
    await read(0, 1060, 1);
    expect((await upload()).complete).toBe(true);
    expect(since(onServer().verbrauch)).toEqual([
      [his[0], his[0]],
      [1060, 1060 - his[0]],
    ]);
  });
});

it.each<[string, () => Promise<unknown>]>([
  [
    'an answer was lost',
    async () => {
      await read(0, 50, 10);
      server.fail('uploadEnergie', { kind: 'errorAfter' });
      await expect(upload()).rejects.toThrow();
    },
  ],
  [
    'an older version had brought it',
    async () => {
      await db.query({ sql: 'DELETE FROM lokal_notes', parameters: [] });
      await read(0, 50, 10);
    },
  ],
])('leaves the office its name for a meter that was only read, though %s', async (_, reading) => {
  await reading();
  const { id, ...row } = onServer();
  const eqs = [{ ...row, id, online_id: id, e_bezeichnung: 'Trafo 2' }];
  await (
    await colleague(server)
  )('uploadEnergie', { eqs });
  expect(
    await TestBed.inject(UnguardedRecords).find({ energie: [meter.id] }, new UploadResults()),
  ).toEqual([]);
  await upload();
  expect(onServer().e_bezeichnung).toBe('Trafo 2');
});

it('knows a consumption again whose answer was lost, though its factor was corrected since', async () => {
  await read(1, 1000, 10);
  server.fail('uploadEnergie', { kind: 'errorAfter' });
  await expect(upload()).rejects.toThrow();
  await saveForm({ e_faktor: '20' });
  expect(since((await here()).verbrauch)).toEqual([[50, 50]]);
  await read(0, 120, 5);
  expect((await upload()).complete).toBe(true);
  expect(since(onServer().verbrauch)).toEqual([
    [100, 100],
    [120, 20],
  ]);
});

it('stays while the whole stock is here, and what went up is the server’s', async () => {
  await read(0, 50, 10);
  await upload();
  const [mine] = readingsIn((await here()).verbrauch)!.slice(-1);
  expect(Number(mine.online_id)).toBeGreaterThan(0);
  expect(await here()).toMatchObject({ in_bearbeitung: 0, online: 0 });

  // the office corrects it
  const { id, ...row } = onServer();
  const corrected = JSON.parse(row.verbrauch!) as Reading[];
  corrected.push({ ...corrected.pop()!, ev_zaehlerstand: last + 40, dif: 40 });
  const eqs = [{ ...row, id, online_id: id, verbrauch: JSON.stringify(corrected) }];
  await (
    await colleague(server)
  )('uploadEnergie', { eqs });
  await read(0, 70, 5);
  expect((await upload()).complete).toBe(true);
  expect(since(onServer().verbrauch)).toEqual([
    [40, 40],
    [70, 30],
  ]);
});

it('keeps what the server does not hand out: nobody knows what would be lost there', async () => {
  await read(0, 50, 10);
  await (
    await colleague(server)
  )('blockMstIds', { data1: [meter.online_id] }, '&typ=energie');
  expect((await upload()).left).toMatchObject([{ is: 'held', why: 'colleague' }]);
  expect(since((await here()).verbrauch)).toEqual([[50, 50]]);
});
