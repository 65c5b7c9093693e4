import { BleClient, type ScanResult } from '@capacitor-community/bluetooth-le';
import { TestBed } from '@angular/core/testing';

import { TestPrinter } from '../../testing/printer';
import type { Beacon } from './beacons';
import { AndroidBeacons } from './beacons-android';
import { Bluetooth } from './bluetooth';

const bytes = (hex: string) => new DataView(Uint8Array.from(Buffer.from(hex, 'hex')).buffer);
const IBEACON = '02156f2b1c903d5e4a779c418e0a57d3b21600010102c5';

/** One of the company's devices is around, for whichever scan runs. */
let send: (data: string) => void;
let reports: Beacon[][];
/** What the user is told and asked, in order. */
let asked: string[];
/** Ends when the user has read what the location is for. */
let read: Promise<void>;

beforeEach(() => {
  vi.useFakeTimers();
  new TestPrinter();
  vi.spyOn(BleClient, 'startEnabledNotifications').mockResolvedValue();
  vi.spyOn(BleClient, 'requestLEScan').mockImplementation(async (_options, heard) => {
    send = (data) =>
      heard({ device: { deviceId: '1' }, manufacturerData: { 76: bytes(data) } } as ScanResult);
  });
  vi.spyOn(BleClient, 'stopLEScan').mockImplementation(async () => void (send = () => undefined));
  vi.spyOn(BleClient, 'initialize').mockImplementation(async () => void asked.push('in use'));
  reports = [];
  asked = [];
  read = Promise.resolve();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function androidBeacons(): AndroidBeacons {
  return new AndroidBeacons(TestBed.inject(Bluetooth), {
    explainLocation: async () => {
      asked.push('text');
      await read;
    },
    requestPermission: async () => void asked.push('all the time'),
    stayAwake: async () => undefined,
    letSleep: async () => undefined,
  });
}

it('says what the location is for before the device asks for it', async () => {
  const beacons = androidBeacons();
  await beacons.start();
  expect(asked).toEqual(['text', 'in use', 'all the time']);
  await beacons.stop();
});

it('listens to nothing where it has ended while the user was reading', async () => {
  let close = () => {};
  read = new Promise((done) => (close = done));
  const beacons = androidBeacons();
  const started = beacons.start();
  await beacons.stop();
  close();
  await started;
  expect(asked).toEqual(['text']);
});

it('hears beacons before, during and after the search for a printer', async () => {
  const beacons = androidBeacons();
  beacons.reports.subscribe((seen) => reports.push([...seen]));
  await beacons.start();
  const hears = async () => {
    await vi.advanceTimersByTimeAsync(15_000);
    reports = [];
    send('1005031c');
    send(IBEACON);
    await vi.advanceTimersByTimeAsync(1000);
    return reports;
  };
  const beacon = { uuid: '6f2b1c90-3d5e-4a77-9c41-8e0a57d3b216', major: 1, minor: 258 };
  expect(await hears()).toEqual([[beacon]]);
  const end = new AbortController();
  const search = TestBed.inject(Bluetooth).search('printer', '', end.signal);
  expect(await hears()).toEqual([[beacon]]);
  end.abort();
  await search;
  expect(await hears()).toEqual([[beacon]]);
  await beacons.stop();
  expect(await hears()).toEqual([]);
});

it('reports what it heard while the device let the app run once a minute', async () => {
  const beacons = androidBeacons();
  beacons.reports.subscribe((seen) => reports.push([...seen]));
  await beacons.start();
  await vi.advanceTimersByTimeAsync(1000);
  send(IBEACON);
  for (let minute = 0; minute < 2; minute++) {
    vi.setSystemTime(Date.now() + 60_000);
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(reports).toHaveLength(1);
  await beacons.stop();
});
