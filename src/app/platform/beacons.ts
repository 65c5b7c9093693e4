import { inject, Injectable } from '@angular/core';
import { fromEvent, map, type Observable } from 'rxjs';

import { AndroidBeacons } from './beacons-android';
import { IosBeacons } from './beacons-ios';
import { Bluetooth } from './bluetooth';
import { Device } from './device';

/** What an iBeacon says of itself. */
export interface Beacon {
  readonly uuid: string;
  readonly major: number;
  readonly minor: number;
}

/** What the user reads while the app goes on in the background. */
export interface StandingNotice {
  readonly title: string;
  readonly text: string;
  /** Its kind, as the phone's settings name it. */
  readonly kind: string;
}

/** The iBeacons around the device. */
@Injectable({
  providedIn: 'root',
  useFactory: () => {
    const { kind } = inject(Device);
    if (kind === 'ios') return new IosBeacons();
    return kind === 'android' ? new AndroidBeacons(inject(Bluetooth)) : new BrowserBeacons();
  },
})
export abstract class Beacons {
  /** Those that are around, about once a second while there are any. */
  abstract readonly reports: Observable<readonly Beacon[]>;

  /** Listens to beacons with these UUIDs. Asks for the permission too. */
  abstract start(uuids: readonly string[]): Promise<void>;

  abstract stop(): Promise<void>;

  /**
   * Keeps the app awake in the background until it is called without a notice. Only while the app is
   * seen, after `start`. Devices that show no notice need none of it.
   */
  abstract stayAwake(notice?: StandingNotice): Promise<void>;
}

/**
 * A browser hears no beacons. An event of the window stands in for them:
 *
 *     const detail = [{ uuid: '0E5F7C22-9A41-4D38-B6C3-7F1D2E9084AB', major: 1, minor: 1 }];
 *     setInterval(() => dispatchEvent(new CustomEvent('beacons', { detail })), 1000);
 */
class BrowserBeacons implements Beacons {
  readonly reports = fromEvent<CustomEvent<Beacon[]>>(window, 'beacons').pipe(
    map(({ detail }) => detail),
  );

  async start(): Promise<void> {}
  async stop(): Promise<void> {}
  async stayAwake(): Promise<void> {}
}
