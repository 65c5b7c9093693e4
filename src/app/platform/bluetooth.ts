import { Injectable } from '@angular/core';
import {
  BleClient,
  type RequestBleDeviceOptions,
  type ScanResult,
} from '@capacitor-community/bluetooth-le';
import { Capacitor } from '@capacitor/core';

import { NotAllowed } from './not-allowed';

/** After this time a device that owes an answer has lost the link by the rules of Bluetooth LE. */
const WRITE_LIMIT = 30_000;

interface Channel {
  readonly service: string;
  readonly characteristic: string;
}

interface Link {
  /** Ends when the device goes away. */
  readonly lost: AbortSignal;
  /** The write before the next one. */
  last: Promise<unknown>;
}

/** Who hears of devices for as long as they are around. */
interface Listener {
  readonly options: RequestBleDeviceOptions;
  readonly heard: (device: ScanResult) => void;
}

/** Bluetooth LE devices: find one by its name, connect, write; or listen to those around. */
@Injectable({ providedIn: 'root' })
export class Bluetooth {
  readonly #onPhone = Capacitor.isNativePlatform();
  readonly #links = new Map<string, Link>();
  #started?: Promise<void>;
  #listener?: Listener;
  #searching = false;
  /** A phone has one scan: what starts another one waits for the start of the one before. */
  #scan: Promise<unknown> = Promise.resolve();

  /** Not every browser can do it. */
  get supported(): boolean {
    return this.#onPhone || 'bluetooth' in navigator;
  }

  /** False while it is switched off. Fails without the user's permission. */
  async enabled(): Promise<boolean> {
    try {
      await this.#ready();
      return await BleClient.isEnabled();
    } catch (error) {
      // Android wants the exact location for it too
      if (/permission denied/i.test((error as Error).message))
        throw new NotAllowed(Capacitor.getPlatform() === 'ios' ? 'bluetooth' : 'nearby', error);
      return false;
    }
  }

  /**
   * Reports each device that the options let through, whenever it is heard, until `endListening`. Asks
   * for the permission. While Bluetooth is off there is nothing to hear.
   */
  async listen(options: RequestBleDeviceOptions, heard: Listener['heard']): Promise<void> {
    this.#listener = { options: { ...options, allowDuplicates: true }, heard };
    await this.#ready();
    await BleClient.startEnabledNotifications((on) => {
      if (on) void this.#listenAgain().catch(() => undefined);
    });
    await this.#listenAgain();
  }

  async endListening(): Promise<void> {
    this.#listener = undefined;
    if (!this.#searching) await BleClient.stopLEScan();
  }

  /**
   * The id of the device with exactly this name, or nothing when it isn't there before `end`. A
   * browser lets the user choose it, right after a tap only, and needs to know the service.
   */
  async search(name: string, service: string, end: AbortSignal): Promise<string | undefined> {
    if (!this.#onPhone) return choose(name, service);
    this.#searching = true;
    try {
      return await new Promise((resolve, reject) => {
        end.addEventListener('abort', () => resolve(undefined));
        // With duplicates: the first sign of a device may come without its name.
        this.#startScan({ allowDuplicates: true }, (found) => {
          if (found.device.name === name || found.localName === name)
            resolve(found.device.deviceId);
          // the search has taken the place of the scan that the listener had
          this.#listener?.heard(found);
        }).catch(reject);
      });
    } finally {
      this.#searching = false;
      await BleClient.stopLEScan().catch(() => undefined);
      void this.#listenAgain().catch(() => undefined);
    }
  }

  isConnected(id: string): boolean {
    return this.#links.get(id)?.lost.aborted === false;
  }

  /** The link lasts until `disconnect` or until the device goes away. */
  async connect(id: string): Promise<void> {
    const link = new AbortController();
    await BleClient.connect(id, () => link.abort());
    this.#links.set(id, { lost: link.signal, last: Promise.resolve() });
  }

  /** Ends the link once everything has been written. */
  async disconnect(id: string): Promise<void> {
    const link = this.#links.get(id);
    let write;
    while (link && write !== link.last) await (write = link.last);
    if (this.isConnected(id)) await BleClient.disconnect(id);
  }

  /** Completes once the device has confirmed the bytes. Writes wait for each other, in their order. */
  async write(id: string, { service, characteristic }: Channel, bytes: Uint8Array): Promise<void> {
    const link = this.#links.get(id);
    if (!link) throw new Error('Not connected');
    const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    const write = link.last.then(() =>
      unless(link.lost, () =>
        BleClient.write(id, service, characteristic, data, { timeout: WRITE_LIMIT }),
      ),
    );
    link.last = write.catch(() => undefined);
    return write;
  }

  async #listenAgain(): Promise<void> {
    if (this.#listener && !this.#searching)
      await this.#startScan(this.#listener.options, this.#listener.heard);
  }

  #startScan(options: RequestBleDeviceOptions, heard: Listener['heard']): Promise<void> {
    const started = this.#scan.then(() => BleClient.requestLEScan(options, heard));
    this.#scan = started.catch(() => undefined);
    return started;
  }

  #ready(): Promise<void> {
    return (this.#started ??= this.#start());
  }

  async #start(): Promise<void> {
    // Its queue holds back every call, also the one that would end a write without an answer.
    BleClient.disableQueue();
    try {
      await BleClient.initialize();
    } catch (error) {
      // the user may permit it next time
      this.#started = undefined;
      throw error;
    }
  }
}

async function choose(name: string, service: string): Promise<string | undefined> {
  try {
    const device = await BleClient.requestDevice({ name, optionalServices: [service] });
    return device.deviceId;
  } catch (error) {
    if ((error as Error).name === 'NotFoundError') return undefined;
    throw error;
  }
}

/** A phone says nothing more about a write whose device has gone away. */
function unless(lost: AbortSignal, write: () => Promise<void>): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error('Disconnected'));
    if (lost.aborted) return fail();
    lost.addEventListener('abort', fail, { once: true });
    write()
      .then(resolve, reject)
      .finally(() => lost.removeEventListener('abort', fail));
  });
}
