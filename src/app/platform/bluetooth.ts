import { Injectable } from '@angular/core';
import { BleClient } from '@capacitor-community/bluetooth-le';
import { Capacitor } from '@capacitor/core';

/** After this time a device that owes an answer has lost the link by the rules of Bluetooth LE. */
const WRITE_LIMIT = 30_000;

export interface Channel {
  readonly service: string;
  readonly characteristic: string;
}

interface Link {
  /** Ends when the device goes away. */
  readonly lost: AbortSignal;
  /** The write before the next one. */
  last: Promise<unknown>;
}

/** Bluetooth LE devices: find one by its name, connect, write. */
@Injectable({ providedIn: 'root' })
export class Bluetooth {
  readonly #onPhone = Capacitor.isNativePlatform();
  readonly #links = new Map<string, Link>();
  #started?: Promise<void>;

  /** Not every browser can do it. */
  get supported(): boolean {
    return this.#onPhone || 'bluetooth' in navigator;
  }

  /** False while it is switched off, and without the user's permission. */
  async enabled(): Promise<boolean> {
    try {
      await (this.#started ??= this.#start());
      return await BleClient.isEnabled();
    } catch {
      this.#started = undefined;
      return false;
    }
  }

  /**
   * The id of the device with exactly this name, or nothing when it isn't there before `end`. A
   * browser lets the user choose it, right after a tap only, and needs to know the service.
   */
  async search(name: string, service: string, end: AbortSignal): Promise<string | undefined> {
    if (!this.#onPhone) return choose(name, service);
    try {
      return await new Promise((resolve, reject) => {
        end.addEventListener('abort', () => resolve(undefined));
        // With duplicates: the first sign of a device may come without its name.
        BleClient.requestLEScan({ allowDuplicates: true }, ({ device, localName }) => {
          if (device.name === name || localName === name) resolve(device.deviceId);
        }).catch(reject);
      });
    } finally {
      await BleClient.stopLEScan().catch(() => undefined);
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

  async #start(): Promise<void> {
    // Its queue holds back every call, also the one that would end a write without an answer.
    BleClient.disableQueue();
    await BleClient.initialize();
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
