import { TestBed } from '@angular/core/testing';
import { BleClient } from '@capacitor-community/bluetooth-le';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { TestPrinter } from '../../../testing/printer';
import { insert } from '../../../testing/rows';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { OverlaysService } from '../screen/overlays.service';
import { SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';
import { LabelPrinter } from './label-printer.service';

const SECONDS = 1000;

let printer: TestPrinter;
let labels: LabelPrinter;
let db: DbService;
/** What was told, as keys of texts. */
let told: string[];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  printer = new TestPrinter();
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideTranslateService(), LabelPrinter],
  });
  labels = TestBed.inject(LabelPrinter);
  db = TestBed.inject(DbService);
  TestBed.inject(SharedService).druckername.set(printer.name);
  told = [];
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
    told.push(text.replaceAll('GENERAL.PRINTER.messages.', ''));
  });
  await insert(db, 'vrk_druckerkonf', { aktiv: 1, zplcode: '^XA__^FD#2#^FS__#3# #4#^XZ' });
  await insert(db, 'vrk_anlagen', { id: 5, barcode: 'ä&#1' });
  await insert(db, 'vrk_anlagen_teile', { id: 6, anlage_id: 5 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const ANLAGE = { id: 5, barcode: 'ä&#1', name: 'Pumpe', lvpos: '01.2', anzahl: 1 };
const PIECES = ['^XA', '^FDä&#1^FS', 'ANLAGEN.unit [01.2]: Pumpe^XZ'];

async function marks(): Promise<{ printed: number; in_bearbeitung: number }> {
  const { rows } = await db.query(
    qb.selectFrom('vrk_anlagen').select(['printed', 'in_bearbeitung']).where('id', '=', 5),
  );
  return rows[0];
}

const overlayShown = () => !!document.querySelector('app-wait-overlay .box');

it('sends the pieces of the layout, marks the installation and keeps the link', async () => {
  const printed = vi.fn();
  labels.stored.subscribe(printed);
  await labels.printRecord('anlagen', ANLAGE);
  await vi.waitFor(() => expect(printed).toHaveBeenCalledTimes(2));
  expect(printer.received).toEqual(PIECES);
  expect(await marks()).toEqual({ printed: 1, in_bearbeitung: 1 });

  await labels.printRecord('anlagen', ANLAGE);
  expect({ searches: printer.searches, told }).toEqual({ searches: 1, told: [] });
  TestBed.resetTestingModule();
  await vi.waitFor(() => expect(printer.connected).toBe(false));
});

it.each<[string, string, () => unknown]>([
  ['Bluetooth is off', 'bluetoothfail', () => (printer.bluetoothOn = false)],
  [
    'the user refuses Bluetooth',
    'GENERAL.NOTALLOWED.nearby',
    () => vi.mocked(BleClient.initialize).mockRejectedValue(new Error('Permission denied.')),
  ],
  ['the printer is off', 'notfound', () => (printer.switchedOn = false)],
  ['the printer refuses the link', 'connfail', () => (printer.free = false)],
  [
    'no printer is chosen',
    'noprinter',
    () => db.query(qb.updateTable('vrk_druckerkonf').set({ aktiv: 0 })),
  ],
  ['the printer never answers', 'norespond', () => (printer.quick = false)],
  [
    'the printer stops answering',
    'norespond',
    () => {
      printer.quick = false;
      setTimeout(() => printer.confirm(), 9 * SECONDS);
    },
  ],
  [
    'a write fails',
    'failGATT 133',
    () => {
      printer.quick = false;
      setTimeout(() => printer.confirm(new Error('GATT 133')), SECONDS);
    },
  ],
  [
    'the link is lost',
    'faillost',
    () => {
      printer.quick = false;
      setTimeout(() => printer.drop(), SECONDS);
    },
  ],
])('when %s, tells "%s" and ends unprinted', async (_when, message, fault) => {
  await fault();
  const end = labels.printRecord('anlagen', ANLAGE);
  await vi.advanceTimersByTimeAsync(20 * SECONDS);
  await end;
  expect(told).toEqual([message]);
  expect((await marks()).printed).toBe(0);
  expect(overlayShown()).toBe(false);
});

it.each(['switchedOn', 'quick'] as const)('ends with its page (%s)', async (fault) => {
  printer[fault] = false;
  const end = labels.printRecord('anlagen', ANLAGE);
  await vi.advanceTimersByTimeAsync(SECONDS);
  TestBed.resetTestingModule();
  await end;
  expect({ told, timers: vi.getTimerCount() }).toEqual({ told: [], timers: 0 });
});

it('counts a label that the printer confirms after the end', async () => {
  printer.quick = false;
  const printed = vi.fn();
  const end = labels.printRecord('anlagen', ANLAGE, { marks: false });
  await vi.advanceTimersByTimeAsync(11 * SECONDS);
  await end;
  labels.stored.subscribe(printed);
  for (const _ of PIECES) {
    expect(printed).not.toHaveBeenCalled();
    printer.confirm();
    await vi.advanceTimersByTimeAsync(1);
  }
  await vi.waitFor(() => expect(printed).toHaveBeenCalledOnce());
  expect(await marks()).toEqual({ printed: 1, in_bearbeitung: 0 });
  expect(told).toEqual(['norespond']);
});

it('ends with the first piece on an iPhone, and still tells what got lost after it', async () => {
  TestBed.inject(ToolsService).isIOS.set(true);
  printer.quick = false;
  const end = labels.printRecord('anlagen', ANLAGE);
  await vi.waitFor(() => expect(printer.received).toHaveLength(1));
  printer.confirm();
  await end;
  await vi.waitFor(async () => expect((await marks()).printed).toBe(1));
  printer.drop();
  await vi.waitFor(() => expect(told).toEqual(['faillost']));
});

it('stores the code that a label shows, and marks the installation of its component', async () => {
  await labels.printRecord('teile', { id: 6, barcode: 'neu', bezeichnung: 'Filter' });
  const { rows } = await db.query(qb.selectFrom('vrk_anlagen_teile').selectAll());
  expect(rows).toMatchObject([{ barcode: 'neu' }]);
  expect((await marks()).in_bearbeitung).toBe(1);
});

it.each([
  [0, 0, ''],
  [1, 1, '^XA'],
  [2, 1, '^XA^PQ3,1,5,Y'],
])('asks how many: answer %i sends %i text "%s"', async (answer, texts, text) => {
  await db.query(qb.updateTable('vrk_druckerkonf').set({ zplcode: '^XA#6#' }));
  vi.spyOn(TestBed.inject(OverlaysService), 'choose').mockResolvedValue(answer);
  await labels.print({ code: '1', name: '', kind: '', anzahl: 3 });
  expect(printer.received).toEqual(texts ? [text] : []);
});
