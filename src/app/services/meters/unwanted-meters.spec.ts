import { TestBed } from '@angular/core/testing';

import { colleague } from '../../../../e2e/colleague';
import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import { listening } from '../../../testing/told';
import { METER_STOCK } from '../../pages/en/en-stock';
import { KindUpload } from '../../pages/record/kind-upload.service';
import { DbService } from '../db/db.service';
import { OverlaysService } from '../screen/overlays.service';
import { Prompts } from '../screen/prompts.service';
import { Locks } from '../server/locks';
import { Stock } from '../transfer/download/stock.service';
import { type Meter, saveReadings, storedMeter } from './meters';
import { readingsIn } from './readings';

let server: TrialServer;
let db: DbService;
/** It was read here, with the whole stock on the device. */
let meter: Meter;
let offered: string[];
let ticked: number[];

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  listening();
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockResolvedValue(true);
  [offered, ticked] = [[], []];
  vi.spyOn(TestBed.inject(Prompts), 'tick').mockImplementation(async (_, __, labels) => {
    offered.push(...labels);
    return ticked;
  });
  await TestBed.inject(Stock).download(METER_STOCK);
  const { id } = server.rows('vrk_energie').find(({ e_faktor }) => e_faktor === '10.00')!;
  meter = (await storedMeter(db, 'online_id', id))!;
  const there = readingsIn(meter.verbrauch)!;
  const mine = { ...there[0], id: 999, ev_zaehlerstand: 1e9, online_id: 0, ev_datum: '2099-01-01' };
  await saveReadings(db, meter.id, JSON.stringify([...there, mine]), true);
});
afterEach(() => server.close());

/** As if the office had deleted it there. */
const deleteThere = () =>
  db.query({
    sql: 'UPDATE vrk_energie SET online_id = 99999 WHERE id = ?',
    parameters: [meter.id],
  });
const upload = () => TestBed.inject(KindUpload).upload('energie', [meter.id]);
const goOnline = () => TestBed.inject(Stock).goOnline(METER_STOCK);

it('lets go of a meter that the server no longer has, with its readings, once the user wants that', async () => {
  await deleteThere();
  await upload();
  expect(offered).toEqual([
    `Datensammler ${meter.e_datensammler} ${meter.e_bezeichnung} (neue Ablesungen: 1)`,
  ]);
  expect(await storedMeter(db, 'id', meter.id)).toBeDefined();
  expect(await goOnline()).toBe(false);

  ticked = [0];
  await upload();
  expect(await storedMeter(db, 'id', meter.id)).toBeUndefined();
  expect(await goOnline()).toBe(true);
});

const take = async () => {
  const call = await colleague(server);
  await call('blockMstIds', { data1: [meter.online_id] }, '&typ=energie');
};

it.each<[string, () => unknown]>([
  ['a colleague works on', take],
  [
    'a colleague works on, though no answer says so',
    async () => {
      await take();
      vi.spyOn(TestBed.inject(Locks), 'takenOver').mockResolvedValue(new Set());
    },
  ],
  ['the server refuses', () => server.fail('uploadEnergie', { kind: 'skips', id: meter.id })],
  ['no answer tells the locks of', () => deleteThere().then(() => failing('checkSperrung'))],
  ['the search fails for', () => deleteThere().then(() => failing('loadEnergie'))],
])('offers no meter for deletion that %s', async (_, prepare) => {
  await prepare();
  await upload();
  expect(offered).toEqual([]);
  expect(await storedMeter(db, 'id', meter.id)).toBeDefined();
});

const failing = (call: 'checkSperrung' | 'loadEnergie') =>
  server.fail(call, { kind: 'emptyReply' }, 9);
