import type { Page } from 'playwright-core';

import { qrImage } from '../src/app/components/helpers/code/qr';

/** Holds a label before the camera of the open page, or an empty wall. */
export async function showCode(page: Page, text = ''): Promise<void> {
  await page.evaluate((image) => {
    const label = document.createElement('canvas');
    label.width = label.height = 480;
    const context = label.getContext('2d')!;
    const draw = () => {
      context.resetTransform();
      context.fillStyle = '#fff';
      context.fillRect(0, 0, 480, 480);
      if (!image) return;
      context.scale(480 / image.size, 480 / image.size);
      context.fillStyle = '#000';
      context.fill(new Path2D(image.path));
    };
    // A camera goes on sending pictures.
    setInterval(draw, 100);
    navigator.mediaDevices.getUserMedia = async () => label.captureStream();
  }, qrImage(text));
}

/** What a browser reaches over Bluetooth; it belongs to the page that is open now. */
export interface BrowserPrinter {
  /** The labels' pieces, one text for each write. */
  received(): Promise<string[]>;
}

/** Puts a label printer near the browser, which the user chooses at once. */
export async function standInPrinter(page: Page): Promise<BrowserPrinter> {
  await page.evaluate(() => {
    const received: string[] = ((window as unknown as Received).received = []);
    let busy = false;
    const writeValueWithResponse = async (value: DataView) => {
      if (busy) throw new DOMException('GATT operation already in progress.', 'NetworkError');
      busy = true;
      await new Promise((confirm) => setTimeout(confirm, 20));
      received.push(new TextDecoder('latin1').decode(value));
      busy = false;
    };
    const device = Object.assign(new EventTarget(), {
      id: 'printer',
      gatt: {
        connected: false,
        connect: async () => (device.gatt.connected = true),
        disconnect: () => {
          device.gatt.connected = false;
          device.dispatchEvent(new Event('gattserverdisconnected'));
        },
        getPrimaryService: async () => ({
          getCharacteristic: async () => ({ writeValueWithResponse }),
        }),
      },
    });
    const requestDevice = async () => {
      if (!navigator.userActivation.isActive) throw new DOMException('No tap', 'SecurityError');
      return device;
    };
    Object.defineProperty(navigator, 'bluetooth', {
      configurable: true,
      value: { getAvailability: async () => true, requestDevice },
    });
  });
  return { received: () => page.evaluate(() => (window as unknown as Received).received) };
}

interface Received {
  received: string[];
}

/** Makes the browser a device with an RFID reader, which stands in. */
export async function useReader(page: Page): Promise<void> {
  await page.evaluate(() => {
    for (const key of ['rfidstandin', 'userfid'])
      localStorage.setItem(`CapacitorStorage.${key}`, '1');
  });
  await page.reload();
}

/** Holds tags before the reader that stands in; it reads them while a count or a search runs. */
export async function holdNear(page: Page, ...tags: string[]): Promise<void> {
  await page.waitForFunction('globalThis.rfid');
  await page.evaluate((tags) => (globalThis as unknown as Reader).rfid.near(...tags), tags);
}

interface Reader {
  rfid: { near(...tags: string[]): void };
}
