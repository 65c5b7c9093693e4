import type { BrowserContext, Page } from 'playwright-core';

import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** What the screen may take besides twice the time of its statements, and how long it may stand still. */
const limit = 100;

/** An inventory of 5,000 items in which 1,000 tags arrive within ten seconds. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<number>(browser, 'inventory-page');
  return async () => {
    const statements = await alone();
    await page.goto(`${server.url}/IListePage`);
    await page.getByText('Inventur', { exact: true }).first().click();
    const start = page.getByRole('button', { name: /^Start$/ });
    const ms = await painted(page, () => start.click(), 'inventur-run entry-row');
    await page.waitForFunction('globalThis.rfid');
    const standstill = await longestStandstill(page);
    const read = await page.locator('run-counts b').allInnerTexts();
    if (read.join() !== '5000,800,4200,100,100') throw new Error(`It has counted ${read.join()}`);
    return [
      {
        name: 'A count of 5,000 items begins, beyond twice its statements',
        ms: ms - 2 * statements,
        limit,
      },
      { name: 'The longest standstill while 1,000 tags arrive', ms: standstill, limit },
    ];
  };
}

/** Walks past 1,000 tags in ten seconds; the reader repeats those that are near. */
function longestStandstill(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const { rfid } = globalThis as unknown as { rfid: { near(...tags: string[]): void } };
    const expected = Array.from({ length: 800 }, (_, i) => `E2${i * 6}`);
    const strays = Array.from({ length: 100 }, (_, i) => `E2${5000 + i}`);
    const free = Array.from({ length: 100 }, (_, i) => `E2FREI${i}`);
    const tags = Array.from({ length: 10 }, (_, i) => [
      ...expected.slice(i * 80, i * 80 + 80),
      ...strays.slice(i * 10, i * 10 + 10),
      ...free.slice(i * 10, i * 10 + 10),
    ]);
    let longest = 0;
    let last = performance.now();
    const beat = setInterval(() => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    });
    for (const near of tags) {
      rfid.near(...near);
      await new Promise((walked) => setTimeout(walked, 1000));
    }
    clearInterval(beat);
    return longest;
  });
}
