import type { Order } from './rfid-reader';
import { velkarmainWeb } from './rfid-web';

/** A reader repeats what is near many times a second, a few tags at a time. */
const INTERVAL = 50;
const AT_ONCE = 10;

/**
 * A reader for trying out in a browser, and for tests. In the browser's console
 *
 *     localStorage['CapacitorStorage.rfidstandin'] = 1; // then load the page again
 *     rfid.near('E28011606000020000000001', 'E28011606000020000000002');
 *
 * puts tags before it. It reads them while a count or a search runs, once the settings say that RFID is
 * used.
 */
class RfidStandIn extends velkarmainWeb {
  #near: readonly string[] = [];
  #next = 0;
  #timer?: ReturnType<typeof setInterval>;

  near(...tags: string[]): void {
    this.#near = tags;
  }

  override startStream = async (options: Order) => {
    this.#timer ??= setInterval(() => this.#read(), INTERVAL);
    return options;
  };

  override stopStream = async (options: Order) => {
    clearInterval(this.#timer);
    this.#timer = undefined;
    return options;
  };

  #read(): void {
    const tags = this.#near.slice(this.#next, this.#next + AT_ONCE);
    this.#next = this.#next + AT_ONCE < this.#near.length ? this.#next + AT_ONCE : 0;
    if (tags.length) raise('streamevent', { event: tags.join() });
  }
}

export const standIn = new RfidStandIn();
Object.assign(globalThis, { rfid: standIn });

/** As the native part does it. */
export function raise(name: string, fields: Record<string, unknown>): void {
  dispatchEvent(Object.assign(new Event(name), fields));
}
