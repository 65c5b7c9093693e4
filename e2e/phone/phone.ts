import { EventEmitter } from 'node:events';
import { globSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { BrowserContext, BrowserContextOptions, Page } from 'playwright-core';

import { Bridge } from './bridge';
import type { PhoneKind, System } from './native';
import { ORIGIN, startNetwork } from './network';
import { type Air, beaconRanging, bluetooth } from './plugins/bluetooth';
import { camera, scanner, type View } from './plugins/camera';
import { files } from './plugins/files';
import { sqlite } from './plugins/sqlite';
import { preferences, secureStorage } from './plugins/stores';
import { orientation, system } from './plugins/system';

interface Settings {
  readonly kind: PhoneKind;
  /** The folder of the built app. */
  readonly app: string;
  readonly server: string;
  readonly certificate: string;
}

const ANDROID = 'Mozilla/5.0 (Linux; Android 15; K; wv) AppleWebKit/537.36 (KHTML, like Gecko)';
const IOS = 'like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148';
/** By these the app and Ionic tell the systems apart. */
const USER_AGENTS = {
  android: {
    phone: `${ANDROID} Version/4.0 Chrome/140.0.0.0 Mobile Safari/537.36`,
    tablet: `${ANDROID} Version/4.0 Chrome/140.0.0.0 Safari/537.36`,
  },
  ios: {
    phone: `Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 ${IOS}`,
    tablet: `Mozilla/5.0 (iPad; CPU OS 18_5 ${IOS}`,
  },
};

/** How high a keyboard is on most phones. */
export const KEYBOARD = 336;

const phones = new WeakMap<BrowserContext, Phone>();

/** The phone that shows the page; nothing where a browser does. */
export function phoneOf(page: Page): Phone | undefined {
  return phones.get(page.context());
}

/**
 * A new phone with the built app on it, for a browser window as its screen. What its plugins answer and
 * refuse follows their own sources, so the app finds here what it finds on a real one.
 */
export class Phone {
  readonly kind: PhoneKind;
  /** What lies before the camera. */
  readonly view: View = { pictures: [] };
  readonly air: Air = { beacons: [] };
  /** The app's entries in the system's settings. */
  readonly entries = new Map<string, string>();
  /** Tells "shown" with the address when another app is to show something. */
  readonly others = new EventEmitter<{ shown: [address: string] }>();
  /** The notifications that have appeared. */
  readonly notices: { title: string; sounds: boolean }[] = [];
  /** What the plugins refused. */
  readonly log: string[] = [];

  readonly #folder: string;
  readonly #proxy: string;
  readonly #bridge: Bridge;
  readonly #close: () => void;
  #turned = false;

  static async start({ kind, ...settings }: Settings): Promise<Phone> {
    const folder = realpathSync(mkdtempSync(join(tmpdir(), 'tarvo-phone-')));
    const { proxy, close } = await startNetwork({ kind, folder, ...settings });
    return new Phone(kind, folder, proxy, () => {
      close();
      rmSync(folder, { recursive: true });
    });
  }

  private constructor(kind: PhoneKind, folder: string, proxy: string, close: () => void) {
    this.kind = kind;
    this.#folder = folder;
    this.#proxy = proxy;
    this.#close = close;
    const own: System = {
      kind,
      folder,
      report: (plugin, event, data) => this.#bridge.report(plugin, event, data),
      reportLater: (plugin, event, data) => this.#bridge.reportLater(plugin, event, data),
      webPath: (file) => `${ORIGIN}/_capacitor_file_${file}`,
    };
    const around = {
      show: (address: string) => void this.others.emit('shown', address),
      turned: () => this.#turned,
      notify: (title: string, sounds: boolean) => void this.notices.push({ title, sounds }),
    };
    const plugins = {
      ...system(own, around),
      BeaconRanging: beaconRanging(own, this.air),
      BluetoothLe: bluetooth(own, this.air),
      Camera: camera(own, this.view),
      CapacitorBarcodeScanner: scanner(this.view),
      CapacitorSQLite: sqlite(own),
      Filesystem: files(own),
      Preferences: preferences(this.entries),
      SecureStorage: secureStorage(),
    };
    this.#bridge = new Bridge(plugins, (line) => this.log.push(line));
  }

  /** What a browser window needs to become the phone's screen. */
  screen(size: 'phone' | 'tablet'): BrowserContextOptions {
    return {
      baseURL: ORIGIN,
      ignoreHTTPSErrors: true,
      proxy: { server: this.#proxy },
      userAgent: USER_AGENTS[this.kind][size],
    };
  }

  /** From now on the window is the phone's screen. */
  async show(context: BrowserContext): Promise<void> {
    phones.set(context, this);
    await this.#bridge.open(context, this.kind);
  }

  /** Android's key or gesture; an iPhone has none. */
  async goBack(page: Page): Promise<void> {
    if (this.#bridge.report('App', 'backButton'))
      await page.evaluate("Capacitor.triggerEvent('backbutton', 'document')");
    else await page.goBack();
  }

  /** The keyboard slides in. An iPhone tells the page, and makes room for it later. */
  async openKeyboard(page: Page, keyboard: number): Promise<void> {
    const { width, height } = page.viewportSize()!;
    await page.waitForTimeout(250);
    if (this.kind === 'ios') {
      const event = `'keyboardDidShow', 'window', { keyboardHeight: ${keyboard} }`;
      await page.evaluate(`Capacitor.triggerEvent(${event})`);
      await page.waitForTimeout(200);
    }
    await page.setViewportSize({ width, height: height - keyboard });
  }

  /** Another app comes in front. */
  hideApp(): void {
    this.#bridge.report('App', 'appStateChange', { isActive: false });
  }

  /** What its files hold, those of the database too. */
  contents(): string[] {
    return globSync('**/*', { cwd: this.#folder, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'utf8'));
  }

  /** On its side, or back. */
  turn(): void {
    this.#turned = !this.#turned;
    this.#bridge.report('ScreenOrientation', 'screenOrientationChange', orientation(this.#turned));
  }

  close(): void {
    this.#close();
  }
}
