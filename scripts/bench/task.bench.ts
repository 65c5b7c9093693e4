import type { BrowserContext } from 'playwright-core';

import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** What a screen may take besides twice the time of its statements. */
const limit = 100;

/** An activity with 300 elements and 5,000 stored answers. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<[number, number]>(browser, 'task-page');
  return async () => {
    const [opening, confirming] = await alone();
    await page.goto(`${server.url}/AktListePage`);
    const activity = page.getByText('Jahresprüfung');
    const opened = await painted(page, () => activity.click(), 'app-akt-edit task-question');

    const yes = page.getByRole('button', { name: 'ja', exact: true });
    const ticked = 'task-question .choice .gc';
    await yes.click();
    await page.locator(ticked).waitFor({ state: 'detached' });
    const answered = await painted(page, () => yes.click(), ticked);
    const confirm = page.locator('confirm-switch button');
    const confirmed = await painted(page, () => confirm.click(), 'confirm-switch .gc');
    // as it was before
    await confirm.click();
    await page.locator('confirm-switch .rc').waitFor();
    return [
      {
        name: 'A task with 300 elements and 5,000 answers, beyond twice its statements',
        ms: opened - 2 * opening,
        limit: 200,
      },
      { name: 'A ticked answer', ms: answered, limit },
      {
        name: 'Confirming an element, beyond twice its statements',
        ms: confirmed - 2 * confirming,
        limit,
      },
    ];
  };
}
