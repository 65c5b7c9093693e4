import { join } from 'node:path';

import type { BrowserContext } from 'playwright-core';

import { choose } from '../../e2e/device.ts';
import { startServer } from '../../server/server.ts';
import { buildApp } from '../build.ts';
import type { ScreenMeasure } from './measure.ts';
import { serveInApp, servePage } from './page.ts';
import { painted } from './painted.ts';

const APP = process.env['TARVO_APP'] ?? join(import.meta.dirname, '../../dist/app');
/** What a screen may take besides twice the time of its statements. */
const limit = 100;

/** The register among 20,000 installations with 30,000 components, 2,000 of them changed. */
export async function open(browser: BrowserContext): Promise<() => Promise<ScreenMeasure[]>> {
  await buildApp(APP);
  const server = await startServer({ app: APP, scale: 20_000 });
  const served = await servePage(
    `import { alone, prepare } from './scripts/bench/register-page';
     Object.assign(globalThis, { alone, prepare });`,
    'scripts/bench/sqlite-alone.ts',
  );
  await serveInApp(browser, served, 'prepare');
  const page = await browser.newPage();
  const prepare = async () => {
    await page.goto(`${server.url}/prepare`);
    await page.waitForFunction('globalThis.prepare');
  };
  await prepare();
  await page.evaluate(`prepare(${JSON.stringify(server.url)})`);
  const [{ objekt_id, geb_id }] = server.rows('vrk_anlagen');
  const object = server.rows('vrk_objekte').find(({ id }) => id === objekt_id)!.kurzname;
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === geb_id)!;

  return async () => {
    await prepare();
    const [changed, found] = await page.evaluate<[number, number]>(
      `alone(${objekt_id}, ${geb_id})`,
    );
    await page.goto(`${server.url}/AnListePage`);
    const register = page.getByText('Anlagen', { exact: true }).first();
    await page.getByRole('button', { name: 'Startseite' }).click();
    await page.getByText('Gebäudemanager').click();
    const first = await painted(page, () => register.click(), 'register-list entry-row');

    await page.getByRole('button', { name: 'Suchen' }).click();
    await choose(page, /^Objekte/, object);
    await choose(page, /^Gebäude auswählen/, building.bezeichnung ?? '');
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
