import type { BrowserContext, Page } from 'playwright-core';

import { openDevice } from './device.ts';
import { choose } from '../../e2e/choose.ts';
import type { ScreenMeasure } from './measure.ts';
import { CHOSEN, painted } from './painted.ts';

/** What a screen may take besides twice the time of its statements. */
const limit = 100;

/** Data collection in a building with 2,000 rooms, 20,000 installations and 30,000 components. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<[number, number]>(browser, 'daanlagen-page');
  return async () => {
    const [opening, inBuilding] = await alone();
    await page.goto(`${server.url}/DaAnlagenPage`);
    const module = page.getByText('Anlagen', { exact: true }).last();
    await page.getByRole('button', { name: 'Startseite' }).click();
    await page.getByText('Datenaufnahme').click();
    const opened = await painted(page, () => module.click(), 'app-daanlagen .filtered');
    const building = await chosen(page, /^Gebäude:/, 'Bettenhaus');
    const category = await chosen(page, /^Kategorie:/, '431 Lüftungsanlagen');
    // the next run begins where this one ends
    await choose(page, /^Gebäude:/, 'kein Gebäude');
    await page.locator('app-daanlagen tree-list .group').first().waitFor({ state: 'detached' });
    return [
      {
        name: 'The installations page of data collection, beyond twice its statements',
        ms: opened - 2 * opening,
        limit,
      },
      {
        name: 'A building with 20,000 installations, beyond twice its statements',
        ms: building - 2 * inBuilding,
        limit,
      },
      { name: 'A category among 20,000 installations', ms: category, limit },
    ];
  };
}

/** From the end of the dialog until the list has changed. */
async function chosen(page: Page, field: RegExp, choice: string): Promise<number> {
  await page.getByRole('button', { name: field }).click();
  await page.locator('such-liste').getByText(choice, { exact: true }).click();
  const ok = page.getByRole('button', { name: 'OK', exact: true });
  return painted(page, () => ok.click(), 'tree-list .group', 'app-daanlagen .filtered', CHOSEN);
}
