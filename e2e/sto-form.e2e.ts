import type { Page } from 'playwright-core';

import { agree, choose, photograph } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const closed = (page: Page) => page.locator('ion-modal').waitFor({ state: 'detached' });

/** Opens the page that has the ways to the form, on a device that holds the account. */
async function openFaults(page: Page): Promise<void> {
  await page.goto('/faults');
  await button(page, 'Download the account').click();
  await page.getByText('The account is on the device').waitFor();
}

test('a fault is recorded without a network, photographed, changed, and sent from its form', async ({
  page,
  server,
}) => {
  await openFaults(page);
  server.fail('*', { kind: 'cutRequest' }, Infinity);
  await button(page, 'On an installation').click();
  const text = page.getByLabel('Beschreibung');
  await text.fill('Tropft <stark>');
  await button(page, 'zurück').last().click();
  await page.locator('ion-alert').getByRole('button', { name: 'abbrechen' }).click();
  await choose(page, /^Priorität/, 'hoch (4 Stunden)');
  await button(page, 'anlegen').click();
  await page.getByText('Die neue Störung wurde angelegt!').waitFor();
  await photograph(page);
  expect(await button(page, 'Fotos').innerText()).toContain('1');
  await button(page, 'Hochladen').click();
  await agree(page, 'Die Einträge sind noch auf dem Gerät.');
  await button(page, 'zurück').last().click();
  await closed(page);

  server.heal();
  await button(page, 'Tropft <stark>').click();
  await text.fill('Tropft');
  // somebody closes the overlay, and the form all the same waits for the end
  server.fail('uploadmst', { kind: 'slow', ms: 3000 });
  // before it the overlay comes and goes
  const underWay = page.waitForRequest(/func=uploadmst/);
  await button(page, 'Hochladen').click();
  await underWay;
  const overlay = page.locator('app-wait-overlay .progressclass');
  await overlay.waitFor();
  await page.touchscreen.tap(20, 20);
  await overlay.waitFor({ state: 'detached' });
  await page.touchscreen.tap(200, 300);
  await overlay.waitFor();
  await page.keyboard.press('Escape');
  await overlay.waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await overlay.waitFor();
  await closed(page);
  await page.getByText('0 on the device').waitFor();
  expect(server.rows('vrk_stoerung').at(-1)).toMatchObject({ beschreibung: 'Tropft' });
  expect(server.photos()).toHaveLength(1);
});

test('a sentence and a scan are a fault, sent at once', async ({ page, server }) => {
  await openFaults(page);
  const room = server.rows('vrk_raumbuch').find(({ geschoss, barcode }) => geschoss && barcode)!;
  await showCode(page, `${room.barcode}`);
  await button(page, 'Quick entry').click();
  const text = page.getByRole('textbox', { name: 'Beschreibung' });
  await expect.poll(() => text.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.type('Licht flackert');
  await page.getByText('Raum', { exact: true }).click();
  await button(page, 'Code scannen').click();
  await page.getByText(`(${room.bezeichnung})`).waitFor();
  await button(page, 'hochladen').click();
  await closed(page);
  // by its role: screen readers have the page again
  await button(page, 'Quick entry').waitFor();
  expect(server.rows('vrk_stoerung').at(-1)).toMatchObject({
    beschreibung: 'Licht flackert',
    raum_id: room.id,
  });
});
