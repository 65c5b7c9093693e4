import type { BrowserContext } from 'playwright-core';

import { choose } from '../../e2e/choose.ts';
import { openDevice } from './device.ts';
import type { ScreenMeasure } from './measure.ts';
import { painted } from './painted.ts';

/** What a screen may take besides twice the time of its statements. */
const limit = 100;

/** The register among 20,000 installations with 30,000 components, 2,000 of them changed. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  const { server, page, alone } = await openDevice<[number, number]>(
    browser,
    'register-page',
    20_000,
  );
  const [{ objekt_id, geb_id }] = server.rows('vrk_anlagen');
  const object = server.rows('vrk_objekte').find(({ id }) => id === objekt_id)!.kurzname;
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === geb_id)!;

  return async () => {
    const [changed, found] = await alone(objekt_id, geb_id);
    await page.goto(`${server.url}/AnListePage`);
    const register = page.getByText('Anlagen', { exact: true }).first();
    await page.getByRole('button', { name: 'Startseite' }).click();
    await page.getByText('Gebäudemanager').click();
    const first = await painted(page, () => register.click(), 'list-card entry-row');

    await page.getByRole('button', { name: 'Suchen' }).click();
    await choose(page, /^Objekt:/, object);
    await choose(page, /^Gebäude:/, building.bezeichnung ?? '');
    const search = page.getByRole('button', { name: 'Suchen' }).last();
    const second = await painted(page, () => search.click(), 'register-search entry-row');
    return [
      {
        name: 'The first screen with 2,000 changed installations, beyond twice its statements',
        ms: first - 2 * changed,
        limit,
      },
      {
        name: 'A search among 20,000 installations, beyond twice its statements',
        ms: second - 2 * found,
        limit,
      },
    ];
  };
}
