import type { BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect } from 'vitest';

import { type ServedPage, servePage } from '../scripts/bench/page.ts';
import type { DbService } from '../src/app/services/db/db.service';
import { TABLE_NAMES } from '../src/app/services/db/schema';
import type { Pictures } from '../src/app/services/pictures/pictures.service';
import { onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'the database of a browser'));

declare const db: DbService;
declare const pictures: Pictures;

/** What stores records and photos, as the app starts it, without its pages. */
const PAGE = `
  import { provideZonelessChangeDetection } from '@angular/core';
  import { createApplication } from '@angular/platform-browser';
  import { provideTranslateService } from '@ngx-translate/core';
  import { DbService } from './src/app/services/db/db.service';
  import { Pictures } from './src/app/services/pictures/pictures.service';
  const providers = [provideZonelessChangeDetection(), provideTranslateService()];
  const { injector } = await createApplication({ providers });
  globalThis.pictures = injector.get(Pictures);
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
      const sql =
        "SELECT count(*) n FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'";
      return (await db.query<{ n: number }>({ sql, parameters: [] })).rows[0].n;
    });
    await device.close();
    return tables;
  };
  // The first creation takes some hundred milliseconds.
  const moments = [0, 60, 120, 180, 240, 300, 400, 600];
  expect(await Promise.all(moments.map(killed))).toEqual(moments.map(() => TABLE_NAMES.length));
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

it('says that the storage is full, loses nothing, and goes on when there is room', async ({
  device,
}) => {
  const page = await open(device);
  await write(page, 'before');
  const session = await device.newCDPSession(page);
  const { origin } = new URL(served.url);
  const limit = (quotaSize?: number) =>
    session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
  await limit(3_000_000);
  const failures = await page.evaluate(async () => {
    const failed = (step: () => Promise<unknown>) =>
      step().then(
        () => 'stored',
        (error: Error) => error.message,
      );
    const sql = 'INSERT INTO vrk_protokoll (text) VALUES (?)';
    const entry = { sql, parameters: ['x'.repeat(400_000)] };
    let record = 'stored';
    while (record === 'stored') record = await failed(() => db.query(entry));
    const owner = { pfad: 'raeume', id: 1, onlineid: 0, objekt_id: 0, itemid: 0 } as const;
    const photo = new Blob(['x'.repeat(4_000_000)]);
    return [record, await failed(() => pictures.add(owner, photo, '1.jpg'))];
  });
  expect(failures).toEqual(Array(2).fill('GENERAL.ALERTS.storagefull'));
  await limit();
  await write(page, 'later');
  expect(await keys(page)).toBe('before,later');
});
