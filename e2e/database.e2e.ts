import type { BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';

import { type ServedPage, servePage } from '../scripts/bench/page.ts';
import type { DbService } from '../src/app/services/db/db.service';
import { test } from './setup';

declare const db: DbService;

/** The database service as the app starts it, without its pages. */
const PAGE = `
  import { provideZonelessChangeDetection } from '@angular/core';
  import { createApplication } from '@angular/platform-browser';
  import { DbService } from './src/app/services/db/db.service';
  const { injector } = await createApplication({ providers: [provideZonelessChangeDetection()] });
  globalThis.db = injector.get(DbService);
  globalThis.db.createMissing();
`;

let served: ServedPage;
beforeAll(async () => {
  served = await servePage(PAGE);
});
afterAll(() => served.close());

const it = test.extend('device', async ({ browser }, { onCleanup }): Promise<BrowserContext> => {
  const device = await browser.newContext();
  onCleanup(() => device.close());
  return device;
});

async function open(device: BrowserContext): Promise<Page> {
  const page = await device.newPage();
  await page.goto(served.url);
  await page.waitForFunction(() => 'db' in globalThis);
  return page;
}

const write = (page: Page, key: string) =>
  page.evaluate(async (key) => {
    await db.query({ sql: 'INSERT INTO vrk_config VALUES (?, ?)', parameters: [key, 'ä'] });
  }, key);

const keys = (page: Page) =>
  page.evaluate(async () => {
    const sql = 'SELECT key FROM vrk_config ORDER BY key';
    const { rows } = await db.query<{ key: string }>({ sql, parameters: [] });
    return rows.map(({ key }) => key).join();
  });

it('keeps what was written through reloads, one right after the other', async ({ device }) => {
  const page = await open(device);
  await write(page, 'a');
  for (let i = 0; i < 5; i++) await page.reload();
  await page.waitForFunction(() => 'db' in globalThis);
  expect(await keys(page)).toBe('a');
  expect(await page.evaluate(() => db.state())).toBe('open');
});

it('is whole at the next start, whenever the first was killed', async ({ browser }) => {
  const killed = async (moment: number) => {
    const device = await browser.newContext();
    const first = await device.newPage();
    await first.goto(served.url);
    await first.waitForTimeout(moment);
    await first.close();
    const next = await open(device);
    const tables = await next.evaluate(async () => {
      const sql = "SELECT count(*) n FROM sqlite_master WHERE name NOT LIKE 'sqlite%'";
      return (await db.query<{ n: number }>({ sql, parameters: [] })).rows[0].n;
    });
    await device.close();
    return tables;
  };
  // The first creation takes some hundred milliseconds.
  const moments = [0, 60, 120, 180, 240, 300, 400, 600];
  expect(await Promise.all(moments.map(killed))).toEqual(moments.map(() => 76));
});

it('waits while another tab has the database, then goes on by itself', async ({ device }) => {
  let tab = await open(device);
  await write(tab, '0');
  for (const key of ['1', '2', '3']) {
    const next = await open(device);
    const written = write(next, key);
    await next.waitForFunction(() => db.state() === 'elsewhere');
    await write(tab, `${key} before`);
    await tab.close();
    await written;
    expect(await next.evaluate(() => db.state())).toBe('open');
    tab = next;
  }
  expect(await keys(tab)).toBe('0,1,1 before,2,2 before,3,3 before');
});

it('lets go of the database when its page is left, and has it again on the way back', async ({
  device,
}) => {
  const page = await open(device);
  await write(page, 'a');
  await page.goto('about:blank');
  const other = await open(device);
  await write(other, 'b');
  await other.close();
  await page.goBack();
  await page.waitForFunction(() => 'db' in globalThis);
  expect(await keys(page)).toBe('a,b');
});
