import { join } from 'node:path';

import type { BrowserContext } from 'playwright-core';

import { startServer } from '../../server/server.ts';
import { buildApp } from '../build.ts';
import type { ScreenMeasure } from './measure.ts';

const GALLERY = join(import.meta.dirname, '../../dist/app-gallery');

declare global {
  interface Window {
    /** Ends when the change that the next key makes to the list is painted. */
    painted: Promise<number>;
  }
}

/** The searchable select with 10,000 entries in one group. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  await buildApp(GALLERY, 'gallery');
  const { url } = await startServer({ app: GALLERY, scale: 1 });
  const page = await browser.newPage();
  await page.goto(`${url}/select`);
  await page.locator('tarvo-select .open').nth(2).click();
  await page.locator('such-liste button').first().waitFor();
  await page.getByRole('searchbox').focus();

  const press = async (key: string): Promise<number> => {
    await page.evaluate(() => {
      window.painted = new Promise((resolve) => {
        let start = 0;
        addEventListener('keydown', (event) => (start = event.timeStamp), { once: true });
        new MutationObserver((_changes, observer) => {
          observer.disconnect();
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = () => resolve(performance.now() - start);
          // The task after a frame's last callback comes after its painting.
          requestAnimationFrame(() => port2.postMessage(0));
        }).observe(document.querySelector('virtual-list')!, { childList: true, subtree: true });
      });
    });
    await page.keyboard.press(key);
    return page.evaluate(() => window.painted);
  };

  return async () => {
    const times: number[] = [];
    for (const key of ['9', '8', 'Backspace', 'Backspace']) times.push(await press(key));
    return [{ name: 'A key in the search of 10,000 entries', ms: Math.max(...times), limit: 100 }];
  };
}
