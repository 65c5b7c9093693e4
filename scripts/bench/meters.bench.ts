import type { BrowserContext } from 'playwright-core';

import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** What a screen may take besides twice the time of its statements. */
const limit = 100;

/** The list of 10,000 meters, from the tap in the menu on, and then without its filter. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<[number, number]>(browser, 'meters-page');
  return async () => {
    const [changed, all] = await alone();
    await page.goto(`${server.url}/EnListePage`);
    const module = page.getByText('Energie und Medien', { exact: true }).last();
    await page.getByRole('button', { name: 'Startseite' }).click();
    await page.getByText('Gebäudemanager').click();
    const first = await painted(page, () => module.click(), 'list-card entry-row');

    await page.getByRole('checkbox', { name: 'nur geänderte' }).click();
    const unchanged = 'select-all';
    const filter = page.getByRole('button', { name: 'filtern' }).first();
    const second = await painted(page, () => filter.click(), `.list:not(:has(${unchanged}))`);
    return [
      {
        name: 'The 500 changed ones of 10,000 meters, beyond twice its statements',
        ms: first - 2 * changed,
        limit,
      },
      {
        name: 'All 10,000 meters by their filter, beyond twice its statements',
        ms: second - 2 * all,
        limit,
      },
    ];
  };
}
