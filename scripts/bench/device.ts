import type { BrowserContext, Page } from 'playwright-core';

import { startServer, type TrialServer } from '../../server/server.ts';
import { buildApp, TRIAL } from '../build.ts';
import { serveInApp, servePage } from './page.ts';

const APP = process.env['TARVO_APP'] ?? TRIAL;

interface BenchDevice<Times> {
  readonly server: TrialServer;
  readonly page: Page;
  /** How long SQLite alone takes on it, by the file's `alone`; the app is closed meanwhile. */
  alone(...given: readonly number[]): Promise<Times>;
}

/** A device with the app, on which `prepare` of the file has put the data. */
export async function openDevice<Times>(
  browser: BrowserContext,
  file: string,
  scale?: number,
): Promise<BenchDevice<Times>> {
  await buildApp(APP);
  const server = await startServer({ app: APP, scale });
  const served = await servePage(
    `import { alone, prepare } from './scripts/bench/${file}';
     Object.assign(globalThis, { alone, prepare });`,
    'scripts/bench/sqlite-alone.ts',
  );
  await serveInApp(browser, served, 'prepare');
  const page = await browser.newPage();
  const call = async <Result>(code: string) => {
    await page.goto(`${server.url}/prepare`);
    await page.waitForFunction('globalThis.prepare');
    return page.evaluate<Result>(code);
  };
  await call(`prepare(${JSON.stringify(server.url)})`);
  return { server, page, alone: (...given) => call<Times>(`alone(${given.join()})`) };
}
