import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { BrowserContext, Page } from 'playwright-core';

import type { Methods, PhoneKind } from './native';
import { ORIGIN } from './network';
import { pluginHeaders } from './plugin-headers';

const SCRIPT = join(
  import.meta.dirname,
  '../../node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js',
);

/** How page and phone hand over their messages; Capacitor's script is the same on both systems. */
const ENDS = {
  android: `
    window.androidBridge = { postMessage: (text) => phoneHears(text).then(phoneSays) };
    window.phoneSays = (text) => text && androidBridge.onmessage({ data: text });`,
  ios: `
    const bridge = { postMessage: (call) => phoneHears(JSON.stringify(call)).then(phoneSays) };
    window.webkit = { messageHandlers: { bridge } };
    window.phoneSays = (text) => text && Capacitor.fromNative(JSON.parse(text));`,
};

interface Call {
  readonly callbackId: string;
  readonly pluginId: string;
  readonly methodName: string;
  readonly options: { readonly eventName?: string; readonly callbackId?: string };
}

/** Capacitor's own bridge in the page, and the phone's plugins at its other end. */
export class Bridge {
  readonly #plugins: Readonly<Record<string, Methods>>;
  readonly #log: (line: string) => void;
  #page?: Page;
  /** Calls that wait for events. */
  #listeners: Call[] = [];
  /** Events that wait for the next page. */
  #later: { plugin: string; event: string; data: object }[] = [];

  constructor(plugins: Readonly<Record<string, Methods>>, log: (line: string) => void) {
    this.#plugins = plugins;
    this.#log = log;
  }

  async open(context: BrowserContext, kind: PhoneKind): Promise<void> {
    await context.exposeBinding('phoneHears', ({ page }, text: string) => {
      if (text) return this.#answer(JSON.parse(text) as Call);
      this.#page = page;
      this.#listeners = [];
      return undefined;
    });
    await context.addInitScript({
      content: `if (self === top && location.origin === '${ORIGIN}') {
        phoneHears('');
        ${ENDS[kind]}
        window.WEBVIEW_SERVER_URL = '${ORIGIN}';
        window.Capacitor = { DEBUG: false, isLoggingEnabled: false, Plugins: {} };
        ${readFileSync(SCRIPT, 'utf8')}
        Capacitor.PluginHeaders = ${JSON.stringify(pluginHeaders(kind))};
      }`,
    });
  }

  /** False where nobody listens. */
  report(plugin: string, event: string, data: object = {}): boolean {
    const heard = this.#listeners.filter(
      ({ pluginId, options }) => pluginId === plugin && options.eventName === event,
    );
    for (const { callbackId } of heard) {
      const message = JSON.stringify({ callbackId, success: true, save: true, data });
      // a page that has just gone hears nothing
      this.#page?.evaluate(`phoneSays(${JSON.stringify(message)})`).catch(() => undefined);
    }
    return heard.length > 0;
  }

  reportLater(plugin: string, event: string, data: object): void {
    this.#later.push({ plugin, event, data });
  }

  async #answer(call: Call): Promise<string | undefined> {
    const { callbackId, pluginId, methodName, options } = call;
    if (methodName === 'addListener') {
      this.#listeners.push(call);
      const due = this.#later.filter(
        ({ plugin, event }) => plugin === pluginId && event === options.eventName,
      );
      this.#later = this.#later.filter((one) => !due.includes(one));
      for (const { plugin, event, data } of due) this.report(plugin, event, data);
      return undefined;
    }
    if (methodName === 'removeListener') {
      this.#listeners = this.#listeners.filter((one) => one.callbackId !== options.callbackId);
      return undefined;
    }
    const reply = { callbackId, pluginId, methodName, save: false };
    try {
      const method = this.#plugins[pluginId]?.[methodName];
      if (!method) throw new Error('e2e/phone/plugins lacks it');
      const data = (await method(options as never)) ?? {};
      return JSON.stringify({ ...reply, success: true, data });
    } catch (error) {
      const { message, code } = error as Error & { code?: string };
      this.#log(`${pluginId}.${methodName} ${JSON.stringify(options).slice(0, 300)}: ${message}`);
      return JSON.stringify({ ...reply, success: false, error: { message, code } });
    }
  }
}
