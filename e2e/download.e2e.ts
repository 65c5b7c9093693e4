import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach } from 'vitest';

import { type ServedPage, servePage } from '../scripts/bench/page.ts';
import type { ALL_PIECES } from '../src/testing/unsent-work';
import { expect, onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'the database of a browser'));

declare const device: {
  signIn(url: string): Promise<void>;
  download(): Promise<void>;
  work(): Promise<void>;
  state(): Promise<{ pieces: string[]; counts: Record<string, number> }>;
  pieces: typeof ALL_PIECES;
};

/** The services of the app on a real device's database, without its pages. */
const PAGE = `
  import { provideZonelessChangeDetection } from '@angular/core';
  import { createApplication } from '@angular/platform-browser';
  import { provideTranslateService } from '@ngx-translate/core';
  import { md5 } from 'js-md5';
  import { AccountDownload } from './src/app/pages/home/account/download/account-download.service';
  import { Files } from './src/app/platform/files';
  import { Store } from './src/app/platform/store';
  import { DbService } from './src/app/services/db/db.service';
  import { ServerConnection } from './src/app/services/server/connection';
  import { OverlaysService } from './src/app/services/screen/overlays.service';
  import { addUnsentWork, ALL_PIECES, unsentWork } from './src/testing/unsent-work';

  const overlays = {
    setwait: (text = '') => (document.title = text),
    // what the server may have already stays here
    choose: async () => 1,
  };
  const { injector } = await createApplication({
    providers: [
      provideZonelessChangeDetection(),
      provideTranslateService(),
      { provide: OverlaysService, useValue: overlays },
    ],
  });
  const store = injector.get(Store);
  const db = injector.get(DbService);
  await store.load();
  await db.createMissing();
  const sql = async (sql, parameters = []) => (await db.query({ sql, parameters })).rows;

  globalThis.device = {
    async signIn(url) {
      const { token } = await injector.get(ServerConnection).signIn(url, 'krause', md5('werkstatt'));
      await store.set('serverurl', url);
      await store.set('token', token);
      await sql('INSERT INTO lokal_users (username, password, url) VALUES (?, ?, ?)', ['krause', '', url]);
    },
    download: () => injector.get(AccountDownload).run(),
    work: () => addUnsentWork(db, injector.get(Files)),
    state: async () => ({
      pieces: await unsentWork(db),
      counts: (await sql(\`SELECT (SELECT count(*) FROM vrk_categories) AS categories,
        (SELECT count(*) FROM vrk_anlagen) AS installations,
        (SELECT count(*) FROM vrk_spezifikation_value_objekte) AS field_values,
        (SELECT userid FROM lokal_users) AS userid\`))[0],
    }),
    pieces: ALL_PIECES,
  };
`;

let served: ServedPage;
beforeAll(async () => (served = await servePage(PAGE)));
afterAll(() => served.close());

async function start(page: Page): Promise<Page> {
  await page.goto(served.url);
  await page.waitForFunction('globalThis.device');
  return page;
}

/** Moments at which the app dies. */
const MOMENTS: Record<string, (page: Page) => Promise<unknown>> = {
  'while work goes up': (page) => page.waitForRequest(/daUpload/),
  'while it waits for the account': (page) => page.waitForRequest(/loadDB/),
  'while it stores the account': (page) =>
    page.waitForFunction(() => document.title === 'HOME.ACCOUNT.downloadprogress'),
};

test('an app that is killed during a download loses nothing', async ({ browser, server }) => {
  const context = await browser.newContext();
  let page = await start(await context.newPage());
  await page.evaluate((url) => device.signIn(url), server.url);
  await page.evaluate(() => device.download());
  await page.evaluate(() => device.work());
  const pieces = await page.evaluate(() => device.pieces);
  const { counts } = await page.evaluate(() => device.state());

  for (const [moment, reached] of Object.entries(MOMENTS)) {
    const killed = reached(page);
    await page.evaluate(() => void device.download());
    await killed;
    await page.close();
    page = await start(await context.newPage());
    expect(await page.evaluate(() => device.state()), moment).toEqual({ pieces, counts });
  }
  await page.evaluate(() => device.download());
  expect((await page.evaluate(() => device.state())).pieces).toEqual(pieces);
  await context.close();
});
