import type { BrowserContext } from 'playwright-core';

import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** The list of faults, from the tap in the menu on. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<number>(browser, 'faults-page');
  return async () => {
    const statements = await alone();
    await page.goto(`${server.url}/MstStoPage`);
    const module = page.getByText('Störungen', { exact: true }).last();
    await page.getByRole('button', { name: 'Startseite' }).click();
    await page.getByText('Störungsmanager').click();
    const ms = await painted(page, () => module.click(), 'list-card entry-row');
    return [
      {
        name: 'The list of 2,000 faults, beyond twice its statements',
        ms: ms - 2 * statements,
        limit: 100,
      },
    ];
  };
}
