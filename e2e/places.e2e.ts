import type { Page } from 'playwright-core';

import { expect, test } from './setup';

test.override({ built: 'gallery' });

const dialog = (page: Page) => page.locator('app-ersteller, app-qc-auswahlhelper');
const done = (page: Page) => dialog(page).locator('ion-footer ion-button');
const incomplete = (page: Page) => dialog(page).locator('ion-footer ion-button[disabled]');

/** Taps the field that shows the text, then the choice in its list. */
async function choose(page: Page, field: string, choice: string): Promise<void> {
  await dialog(page).getByRole('button', { name: field }).first().click();
  await page.getByRole('searchbox').fill(choice);
  await page.locator('such-liste').getByText(choice, { exact: true }).click();
  const ok = page.getByRole('button', { name: 'OK', exact: true });
  if (await ok.count()) await ok.click();
  await page.locator('such-liste').waitFor({ state: 'detached' });
}

async function result(page: Page) {
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  return JSON.parse(await page.locator('output').innerText());
}

test('a missing room is made with its floor, and can be chosen then', async ({ page }) => {
  await page.goto('/places');
  await page.getByText('40 installations').waitFor();

  await page.getByRole('button', { name: 'New room', exact: true }).click();
  await dialog(page).getByRole('textbox', { name: 'Name', exact: true }).fill("Kühl'raum");
  await choose(page, 'Kategorien:', 'Lager');
  await choose(page, 'Etagen:', 'Geschoss anlegen');
  await incomplete(page).waitFor();
  await dialog(page).getByRole('textbox', { name: 'Geschossname' }).fill('Zwischengeschoss');
  await done(page).click();
  const created = await result(page);
  expect(created).toMatchObject({
    geschossObjekt: { id: created.geschossid, name: 'Zwischengeschoss' },
    neueElementObjekt: { id: created.elementid, name: "Kühl'raum", ref: created.geschossid },
  });

  await page.getByRole('button', { name: 'Choose a room' }).click();
  await choose(page, 'Gebäude:', 'Hauptgebäude');
  await choose(page, 'Raum auswählen:', "Kühl'raum");
  // The cross takes nothing away, and the field doesn't say so either.
  await dialog(page).getByRole('button', { name: 'Leeren' }).click();
  await dialog(page).getByRole('button', { name: "Kühl'raum" }).waitFor();
  await choose(page, 'Gebäude:', 'Turnhalle');
  await incomplete(page).waitFor();
  await choose(page, 'Gebäude:', 'Hauptgebäude');
  await choose(page, 'Raum auswählen: Raum auswählen', "Kühl'raum");
  await done(page).click();
  expect(await result(page)).toEqual({ itemList: created.neueElementObjekt, katname: '' });
});
