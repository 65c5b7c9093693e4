import { join } from 'node:path';

import type { BrowserContext } from 'playwright-core';

import { startServer } from '../../server/server.ts';
import { buildApp } from '../build.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

const GALLERY = join(import.meta.dirname, '../../dist/trial-gallery');

/** The searchable select with 10,000 entries in one group. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  await buildApp(GALLERY, 'gallery');
  const { url } = await startServer({ app: GALLERY, scale: 1 });
  const page = await browser.newPage();
  await page.goto(`${url}/select`);
  await page.locator('tarvo-select .open').nth(2).click();
  await page.locator('such-liste button').first().waitFor();
  // the title takes the focus when the dialog is open
  await page.locator('ion-modal ion-title:focus').waitFor();
  await page.getByRole('searchbox').focus();

  return async () => {
    const times: number[] = [];
    for (const key of ['9', '8', 'Backspace', 'Backspace'])
      times.push(await painted(page, () => page.keyboard.press(key), 'such-liste', 'virtual-list'));
    return [{ name: 'A key in the search of 10,000 entries', ms: Math.max(...times), limit: 100 }];
  };
}
