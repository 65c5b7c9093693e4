import { TestBed } from '@angular/core/testing';

import { colleague } from '../../../../e2e/colleague';
import type { TrialServer } from '../../../../server/server';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../db/db.service';
import { Server } from '../server/call';
import { sentRecords } from '../transfer/download/sent-records';
import { ModuleUpload } from '../transfer/modules/module-upload.service';
import { meterDelivery } from './meter-delivery';
import { type Meter, saveMeter, saveReadings, storedMeter } from './meters';
import { newReading, type Reading, readingsIn } from './readings';

let server: TrialServer;
let db: DbService;
/** A meter of the whole stock, with the factor 10. */
let meter: Meter;

beforeEach(async () => {
  server = await signedIn();
  db = TestBed.inject(DbService);
  const { id } = server.rows('vrk_energie').find(({ e_faktor }) => e_faktor === '10.00')!;
  await insert(db, 'vrk_spezifikationen', { id: 32, speztyp: 'energie' });
  const stock = meterDelivery(await sentRecords(TestBed.inject(Server), 'downloadEnergieAll'));
  await db.transaction((tx) => stock.store(tx, new Set()));
  meter = (await storedMeter(db, 'online_id', id))!;
});
afterEach(() => server.close());

const onServer = () => server.rows('vrk_energie').find(({ id }) => id === meter.online_id)!;

/** Reads the meter: what was used with `readmodus` 1. */
async function read(readmodus: 0 | 1, ablesungtext: number, day: string): Promise<void> {
  const { verbrauch, e_faktor } = (await storedMeter(db, 'id', meter.id))!;
  const readings = readingsIn(verbrauch)!;
  const entry = { readmodus, ablesungtext, ablesungdatum: `${day}T08:00:00.000Z`, bemerkung: '' };
  const reading = newReading(readings, entry, e_faktor) as Reading;
  await saveReadings(db, meter.id, JSON.stringify([...readings, reading]), true);
}

/** The office gives the meter another name and factor, and a colleague reads it. */
async function changeThere(ev_zaehlerstand: number, ev_datum: string): Promise<void> {
  const call = await colleague(server);
  const { id, ...row } = onServer();
  const changed = { ...row, id, online_id: id, e_bezeichnung: 'Trafo 2', e_faktor: '20.00' };
  const spez = [{ target_id: id, spez_id: 32, value: 'Stadtwerke' }];
  await call('uploadEnergie', { eqs: [changed], spez });
  const verbrauch = { id: 7, ev_datum, ev_bemerkung: '', ev_zaehlerstand, online_id: 7, dif: 0 };
  await call('uploadVerbrauchEnergie', { e_id: id, verbrauch });
}

it.each([
  ['leaves the server its own values of a meter that was only read', false, 'Trafo 2', '20.00', 5],
  ['sends what was saved in the form of a meter', true, 'Neuer Name', '10.00', 10],
])('%s, and counts anew', async (_, saves, name, factor, used) => {
  const last = Math.max(...readingsIn(meter.verbrauch)!.map((each) => +each.ev_zaehlerstand));
  await read(0, last + 50, '2027-01-10');
  await read(1, 100, '2027-01-20');
  if (saves) await saveMeter(db, { ...meter, e_bezeichnung: 'Neuer Name' }, async () => undefined);
  await changeThere(last + 30, '2027-01-05');

  await TestBed.inject(ModuleUpload).energiehochladen([meter.id]);
  expect(onServer()).toMatchObject({ e_bezeichnung: name, e_faktor: factor });
  const values = server
    .rows('vrk_energie_spez')
    .filter((each) => each.target_id === meter.online_id && each.spez_id === 32);
  expect(values.map(({ value }) => value)).toEqual(['Stadtwerke']);
  const readings = readingsIn(onServer().verbrauch)!;
  expect(readings.slice(-3).map((each) => [+each.ev_zaehlerstand - last, each.dif])).toEqual([
    [30, expect.anything()],
    [50, 20],
    [50 + used, used],
  ]);
  expect(readings.at(-1)).not.toHaveProperty('used');
});
