import type { BrowserContext } from 'playwright-core';

import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** What a screen may take, for opening besides twice the time of its statements. */
const limit = 100;

/** A quick check with 500 rooms and 20,000 answers. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<number>(browser, 'quickcheck-page');
  return async () => {
    const statements = await alone();
    await page.goto(`${server.url}/AktListePage`);
    const activity = page.getByText('Jahresbegehung').first();
    const opened = await painted(page, () => activity.click(), 'app-qc-sbewertung fragen-box h2');

    const level = page.locator('fragen-box section').first().getByRole('checkbox', { name: '2' });
    await level.click();
    await page.locator('.element .yc').waitFor();
    const rated = await painted(page, () => level.click(), '.element .gc');
    return [
      {
        name: 'A check with 500 rooms and 20,000 answers, beyond twice its statements',
        ms: opened - 2 * statements,
        limit: 200,
      },
      { name: 'A rating, with the colour of its room', ms: rated, limit },
    ];
  };
}
