import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server.ts';
import { colleague } from './colleague';
import { agree, openModule, uploaded } from './device';
import { expect, test } from './setup';

interface Fault {
  readonly id: number;
  readonly nr: number;
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

/** Three of those that the server offers, each with two photos. */
async function search(page: Page, server: TrialServer): Promise<Fault[]> {
  const reply = page.waitForResponse(/loadSto/);
  await button(page, 'Herunterladen').click();
  const { sto } = (await (await reply).json()) as { sto: Fault[] };
  const withPhotos = server.rows('vrk_stoerung').filter(({ bilder }) => bilder === 2);
  const offered = sto.filter(({ id }) => withPhotos.some((fault) => fault.id === id));
  expect(offered.length).toBeGreaterThan(2);
  return offered.slice(0, 3);
}

async function takeOver(page: Page, faults: readonly Fault[]): Promise<void> {
  const results = page.locator('download-card virtual-list');
  for (const { nr } of faults) {
    const row = results.locator('entry-row', { hasText: `${nr} - ` });
    await results.evaluate((list) => (list.scrollTop = 0));
    // only what is in view is drawn
    while (!(await row.count())) {
      await results.evaluate((list) => list.scrollBy(0, 600));
      await page.waitForTimeout(50);
    }
    await row.getByRole('button').click();
  }
  await button(page, `Herunterladen (${faults.length})`).click();
}

const onDevice = async (page: Page) => {
  const titles = await page.locator('list-card entry-row strong').allInnerTexts();
  return titles.map((title) => Number.parseInt(title)).sort();
};
const numbers = (faults: readonly Fault[]) => faults.map(({ nr }) => nr).sort();

test('faults are taken over with their photos once; what a colleague has by now is named', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstStoPage');
  const faults = await search(page, server);
  const call = await colleague(server);
  const { id, nr } = faults[2];
  await call('blockMstIds', { data1: [id] }, '&typ=sto');
  await takeOver(page, faults);
  await agree(page, `jemand anders es gerade bearbeitet: ${nr} - `);
  await page.locator('download-card').waitFor({ state: 'detached' });
  expect(await onDevice(page)).toEqual(numbers(faults.slice(0, 2)));

  await call('setAppNull', { data1: [id] }, '&typ=sto');
  await search(page, server);
  await takeOver(page, faults);
  await expect.poll(() => onDevice(page)).toEqual(numbers(faults));

  await page.locator('list-card').getByText(`${faults[0].nr} - `).click();
  await button(page, 'Fotos').click();
  await expect.poll(() => page.locator('photo-tile img').count()).toBe(2);
});

test('a photo that breaks off is told once, and the rest is there', async ({ page, server }) => {
  await openModule(page, 'MstStoPage');
  const faults = await search(page, server);
  server.fail('getImage', { kind: 'cutReply', after: 1 });
  await takeOver(page, faults);
  await agree(page, /^\s*Achtung!\s*Nicht angekommene Fotos: 1/);
  await expect.poll(() => onDevice(page)).toEqual(numbers(faults));
  expect(await page.locator('ion-alert').count()).toBe(0);
  expect(server.calls.filter(({ call }) => call === 'getImage')).toHaveLength(6);
});

test('what the second device adds stays without a question, and shows in the form that sends the fault', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstStoPage');
  const [fault] = await search(page, server);
  await takeOver(page, [fault]);
  const there = () => server.rows('vrk_stoerung').find(({ id }) => id === fault.id)!;
  await page.locator('list-card').getByText(`${fault.nr} - `).click();
  await page.getByLabel('Beschreibung').fill('Meins');
  const call = await colleague(server, 'krause');
  await call('uploadmst', { sto: [{ ...there(), online_id: fault.id, st_anmerkung: 'Seins' }] });
  server.fail('uploadmst', { kind: 'errorBefore' });
  await button(page, 'hochladen').click();
  await agree(page, 'Die Einträge sind noch auf dem Gerät');
  await expect.poll(() => page.getByLabel('Anmerkung').inputValue()).toBe('Seins');

  await button(page, 'hochladen').click();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  expect(there()).toMatchObject({ beschreibung: 'Meins', st_anmerkung: 'Seins' });
});
