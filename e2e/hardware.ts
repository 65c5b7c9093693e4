import { once } from 'node:events';

import type { Locator, Page } from 'playwright-core';

import { qrImage } from '../src/app/components/code/qr';
import { phoneOf } from './phone/phone';
import type { SentBeacon } from './phone/plugins/bluetooth';

/** Takes or chooses these pictures with the button that asks for some. */
export async function givePictures(button: Locator, ...pictures: Buffer[]): Promise<void> {
  const page = button.page();
  const phone = phoneOf(page);
  if (phone) {
    phone.view.pictures = pictures;
    return button.click();
  }
  const opened = page.waitForEvent('filechooser');
  await button.click();
  const files = pictures.map((buffer, i) => ({
    name: `IMG_${i + 1}.jpg`,
    mimeType: 'image/jpeg',
    buffer,
  }));
  await (await opened).setFiles(files);
}

/** Holds a label before the camera of the open page, or an empty wall. */
export async function showCode(page: Page, text = ''): Promise<void> {
  const phone = phoneOf(page);
  if (phone) {
    phone.view.code = text;
    return;
  }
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

/** What the device reaches over Bluetooth; in a browser it belongs to the page that is open now. */
interface StandInPrinter {
  /** The labels' pieces, one text for each write. */
  received(): Promise<string[]>;
}

/** Puts a label printer near the device; in a browser the user chooses it at once. */
export async function standInPrinter(page: Page, name: string): Promise<StandInPrinter> {
  const phone = phoneOf(page);
  if (phone) {
    const received: string[] = [];
    phone.air.printer = { name, received };
    return { received: async () => received };
  }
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

/** From now on these beacons are around. */
export async function beaconsAround(page: Page, ...beacons: SentBeacon[]): Promise<void> {
  const phone = phoneOf(page);
  if (phone) {
    phone.air.beacons = beacons;
    // what was on its way before has arrived then
    return page.evaluate(() => undefined);
  }
  await page.evaluate((detail) => {
    const sending = window as { beacons?: number };
    clearInterval(sending.beacons);
    const send = () => window.dispatchEvent(new CustomEvent('beacons', { detail }));
    sending.beacons = window.setInterval(send, 1000);
    send();
  }, beacons);
}

/** Turns the device on its side, or back. */
export async function turn(page: Page): Promise<void> {
  const { width, height } = page.viewportSize()!;
  await page.setViewportSize({ width: height, height: width });
  phoneOf(page)?.turn();
}

/**
 * What the button opens: the address of a browser's new window or the name of its download, on a phone
 * the address that another app gets.
 */
export async function openedBy(button: Locator): Promise<string> {
  const page = button.page();
  const phone = phoneOf(page);
  const opened = phone
    ? once(phone.others, 'shown').then(([address]) => address as string)
    : Promise.race([
        page.waitForEvent('popup').then((window) => window.url()),
        page.waitForEvent('download').then((file) => file.suggestedFilename()),
      ]);
  await button.click();
  return opened;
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
