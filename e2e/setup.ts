import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { type Browser, type Page, chromium } from 'playwright-core';
import { test as base, expect, inject } from 'vitest';

import { type TrialServer, startServer } from '../server/server.ts';
import { Phone } from './phone/phone';

export { describe, expect } from 'vitest';

const SIZES = {
  phone: { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true },
  tablet: { viewport: { width: 1180, height: 820 }, hasTouch: true, isMobile: true },
};
const FAILURES = join(import.meta.dirname, 'failures', inject('device'));

/**
 * A browser test. `page` is a fresh device that has the started app open, `server` the account's
 * server behind it, with its switch for faults. Both belong to this test alone.
 *
 *     test.override({ size: 'tablet', language: 'en' }); // for the tests of this file or `describe`
 *     test('…', async ({ page, server }) => { … });
 */
export const test = base
  .extend('size', 'phone' as keyof typeof SIZES)
  .extend('language', 'de' as 'de' | 'en')
  /** What the device has open: the app, or a page that shows its shared parts. */
  .extend('built', 'app' as 'app' | 'gallery')
  /** Lets the browser keep the app's files; a test can't put pages of its own between them then. */
  .extend('keepsApp', false as boolean)
  /** How many installations the server knows. */
  .extend('scale', 50 as number)
  .extend('browser', { scope: 'worker' }, async ({}, { onCleanup }): Promise<Browser> => {
    const browser = await chromium.launch({ executablePath: inject('chromium') });
    onCleanup(() => browser.close());
    return browser;
  })
  .extend('server', async ({ scale, built }, { onCleanup }): Promise<TrialServer> => {
    const server = await startServer({ app: inject(built), scale });
    onCleanup(() => server.close());
    return server;
  })
  /** The phone that the tests run on; nothing where they run in a browser. */
  .extend('phone', async ({ server, built }, { onCleanup }): Promise<Phone | undefined> => {
    const kind = inject('device');
    if (kind === 'browser') return undefined;
    const phone = await Phone.start({
      kind,
      app: inject(built),
      server: server.url,
      certificate: inject('certificate'),
    });
    onCleanup(() => phone.close());
    return phone;
  })
  /** The window that the device has for the app. */
  .extend(
    'context',
    async ({ browser, server, phone, size, language, keepsApp }, { onCleanup }) => {
      const context = await browser.newContext({
        ...SIZES[size],
        serviceWorkers: keepsApp ? 'allow' : 'block',
        locale: language,
        timezoneId: 'Europe/Berlin',
        // The app knows its trial server by one address; behind it stands each test's own.
        ...(phone?.screen(size) ?? {
          baseURL: 'http://localhost:4200',
          proxy: { server: server.url },
        }),
      });
      onCleanup(() => context.close());
      context.setDefaultTimeout(10_000);
      await phone?.show(context);
      return context;
    },
  )
  .extend('page', async ({ context, server, phone, task }, { onCleanup }): Promise<Page> => {
    const page = await context.newPage();
    const log = keepLog(page);
    onCleanup(async () => {
      if (task.result?.state === 'fail')
        await keepFailure(task.name, page, [...log, ...(phone?.log ?? [])], server);
      await page.close();
      // The app would need what its own policy refuses.
      expect(log.filter((line) => line.includes('Content Security Policy'))).toEqual([]);
    });
    await page.goto('/');
    return page;
  });

/** For tests of what only a browser has. */
export const onPhone = inject('device') !== 'browser';

function keepLog(page: Page): string[] {
  const log: string[] = [];
  page.on('console', (message) => log.push(`${message.type()}: ${message.text()}`));
  page.on('pageerror', (error) => log.push(`uncaught: ${error.stack ?? error.message}`));
  page.on('requestfailed', (request) =>
    log.push(`${request.method()} ${request.url()}: ${request.failure()?.errorText}`),
  );
  return log;
}

async function keepFailure(name: string, page: Page, log: string[], server: TrialServer) {
  const file = `${FAILURES}/${name.replace(/[^\p{L}\d]+/gu, '-')}`;
  mkdirSync(FAILURES, { recursive: true });
  const calls = server.calls.map((call) => JSON.stringify(call));
  writeFileSync(`${file}.log`, [page.url(), ...log, 'The server was asked:', ...calls].join('\n'));
  await page.screenshot({ path: `${file}.png` }).catch(() => undefined);
}
