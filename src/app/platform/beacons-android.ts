import type { ScanResult } from '@capacitor-community/bluetooth-le';
import { Subject } from 'rxjs';

import { BeaconRanging } from './beacon-ranging';
import type { Beacon, Beacons, StandingNotice } from './beacons';
import type { Bluetooth } from './bluetooth';

/** The company in whose data iBeacons speak, and how these begin. */
const COMPANY = 0x004c;
const START = 0x0215;

const REPORT = 1000;
/** In the background Android listens for half a second in five, and may miss a beacon once. */
const MEMORY = 11_000;

type AndroidRanging = Pick<
  typeof BeaconRanging,
  'explainLocation' | 'requestPermission' | 'stayAwake' | 'letSleep'
>;

/** On Android beacons are Bluetooth devices that say who they are again and again. */
export class AndroidBeacons implements Beacons {
  readonly reports = new Subject<readonly Beacon[]>();

  readonly #bluetooth: Bluetooth;
  readonly #ranging: AndroidRanging;
  readonly #heard = new Map<string, { beacon: Beacon; time: number }>();
  #timer?: ReturnType<typeof setInterval>;
  #reported = 0;

  constructor(bluetooth: Bluetooth, ranging: AndroidRanging = BeaconRanging) {
    this.#bluetooth = bluetooth;
    this.#ranging = ranging;
  }

  /** One scan hears the beacons of all UUIDs: Android allows few starts in a short time. */
  async start(): Promise<void> {
    this.#timer ??= setInterval(() => this.#report(), REPORT);
    await this.#ranging.explainLocation();
    // it may have ended while the user read
    if (!this.#timer) return;
    const dataPrefix = new DataView(new ArrayBuffer(2));
    dataPrefix.setUint16(0, START);
    // without a filter the scan rests while the screen is off
    const manufacturerData = [{ companyIdentifier: COMPANY, dataPrefix }];
    await this.#bluetooth.listen({ manufacturerData }, (device) => this.#hear(device));
    await this.#ranging.requestPermission();
  }

  async stop(): Promise<void> {
    clearInterval(this.#timer);
    this.#timer = undefined;
    this.#heard.clear();
    await this.#bluetooth.endListening();
  }

  async stayAwake(notice?: StandingNotice): Promise<void> {
    await (notice ? this.#ranging.stayAwake(notice) : this.#ranging.letSleep());
  }

  #hear({ manufacturerData }: ScanResult): void {
    const beacon = beaconOf(manufacturerData?.[COMPANY]);
    if (beacon) this.#heard.set(Object.values(beacon).join(), { beacon, time: Date.now() });
  }

  #report(): void {
    // hidden for some minutes, the app is let run once a minute
    const since = Math.min(Date.now() - MEMORY, this.#reported);
    this.#reported = Date.now();
    for (const [name, { time }] of this.#heard) if (time < since) this.#heard.delete(name);
    if (this.#heard.size) this.reports.next([...this.#heard.values()].map(({ beacon }) => beacon));
  }
}

/** The company's other devices say other things. */
function beaconOf(data?: DataView): Beacon | undefined {
  if (!data || data.byteLength < 22 || data.getUint16(0) !== START) return undefined;
  const bytes = Array.from({ length: 16 }, (_, i) => data.getUint8(i + 2));
  const hex = bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('');
  return {
    uuid: hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-'),
    major: data.getUint16(18),
    minor: data.getUint16(20),
  };
}
