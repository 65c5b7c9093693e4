import type { BrowserContext, Page } from 'playwright-core';

import { choose } from '../../e2e/choose.ts';
import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** How many times as long as here the page's own work takes on a cheap phone. */
const SLOWER = 4;

const OPEN = 'body:not(:has(ion-modal, app-wait-overlay .box))';
const FORM = `${OPEN} record-form spez-liste h2`;
/** It takes taps: Ionic lets none through while it comes. */
const PAGE = `${OPEN} app-an-liste:not(.ion-page-invisible, [style*=pointer-events])`;

/** What technicians do all day, on a cheap phone that holds 20,000 installations. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page } = await openDevice(browser, 'register-page', 20_000);
  // others than those that are changed, which open without asking the server
  const { barcode, objekt_id, geb_id } = server
    .rows('vrk_anlagen')
    .find(({ id, geb_id }) => id % 10 && geb_id)!;
  const object = server.rows('vrk_objekte').find(({ id }) => id === objekt_id)!.kurzname;
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === geb_id)!;
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const slowed = await slowPage(page);
  await watchDatabase(browser);

  return async () => {
    await page.goto(`${server.url}/RListePage`);
    await button('Module').click();
    const module = await slowed(() => button('Anlagen').click(), PAGE);
    await page.locator('list-card entry-row').first().waitFor();

    await button('Scannen').click();
    await page.locator('app-scan input').fill(`${barcode}`);
    const code = await slowed(() => page.locator('app-scan ion-button[type=submit]').click(), FORM);
    const save = await slowed(
      () => button('Anlage speichern').click(),
      `${OPEN} saved-message [role=status]`,
    );
    await button('zurück').last().click();

    await button('Suchen').click();
    await choose(page, /^Objekt:/, object);
    await choose(page, /^Gebäude:/, building.bezeichnung ?? '');
    await button('Suchen').last().click();
    const found = page.locator('register-search entry-row > button').nth(1);
    await found.waitFor();
    const result = await slowed(() => found.click(), FORM);

    return [
      { name: 'Another module on a slow phone, beyond its statements', ms: module, limit: 300 },
      { name: 'A code to its form on a slow phone, beyond its statements', ms: code, limit: 600 },
      {
        name: 'A search result to its form on a slow phone, beyond its statements',
        ms: result,
        limit: 400,
      },
      { name: 'Saving on a slow phone, beyond its statements', ms: save, limit: 200 },
    ];
  };
}

/** Measures with a slow processor; what the database's worker does isn't slowed, and doesn't count. */
async function slowPage(page: Page) {
  const processor = await page.context().newCDPSession(page);
  const slow = (rate: number) => processor.send('Emulation.setCPUThrottlingRate', { rate });
  const statements = () => page.workers()[0].evaluate<number>('spent');
  return async (act: () => Promise<void>, wanted: string): Promise<number> => {
    const before = await statements();
    await slow(SLOWER);
    const ms = await painted(page, act, wanted);
    const during = (await statements()) - before;
    await slow(1);
    return ms - during;
  };
}

/** Before the database's worker: adds up in `spent` how long that works. */
const WATCH = `{
  let since = 0;
  self.spent = 0;
  addEventListener('message', () => (since = performance.now()));
  const answer = postMessage;
  self.postMessage = (message) => {
    spent += performance.now() - since;
    answer(message);
  };
}
`;

async function watchDatabase(browser: BrowserContext): Promise<void> {
  await browser.route(/\/worker-[^/]+\.js$/, async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: WATCH + (await response.text()) });
  });
}
