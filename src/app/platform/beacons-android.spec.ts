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

beforeEach(() => {
  vi.useFakeTimers();
  new TestPrinter();
  vi.spyOn(BleClient, 'startEnabledNotifications').mockResolvedValue();
  vi.spyOn(BleClient, 'requestLEScan').mockImplementation(async (_options, heard) => {
    send = (data) =>
      heard({ device: { deviceId: '1' }, manufacturerData: { 76: bytes(data) } } as ScanResult);
  });
  vi.spyOn(BleClient, 'stopLEScan').mockImplementation(async () => void (send = () => undefined));
  reports = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('hears beacons before, during and after the search for a printer', async () => {
  const bluetooth = TestBed.inject(Bluetooth);
  const beacons = new AndroidBeacons(bluetooth);
  beacons.reports.subscribe((seen) => reports.push([...seen]));
  void beacons.start().catch(() => undefined);
  await vi.advanceTimersByTimeAsync(0);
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
  const search = bluetooth.search('printer', '', end.signal);
  expect(await hears()).toEqual([[beacon]]);
  end.abort();
  await search;
  expect(await hears()).toEqual([[beacon]]);
  await beacons.stop();
  expect(await hears()).toEqual([]);
});

it('reports what it heard while the device let the app run once a minute', async () => {
  const beacons = new AndroidBeacons(TestBed.inject(Bluetooth));
  beacons.reports.subscribe((seen) => reports.push([...seen]));
  void beacons.start().catch(() => undefined);
  await vi.advanceTimersByTimeAsync(1000);
  send(IBEACON);
  for (let minute = 0; minute < 2; minute++) {
    vi.setSystemTime(Date.now() + 60_000);
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(reports).toHaveLength(1);
  await beacons.stop();
});
