import type { Locator, Page } from 'playwright-core';

import { choose, openKeyboard, openModule } from './device';
import { describe, expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const hasFocus = (page: Page, role: 'button' | 'heading', name: string) =>
  page
    .locator(':focus')
    .and(page.getByRole(role, { name, exact: true }))
    .waitFor();

test('the focus follows what opens and closes', async ({ page, server }) => {
  await openModule(page, 'AnListePage');
  await hasFocus(page, 'heading', 'Anlagen');
  await button(page, 'Anlegen').click();
  await hasFocus(page, 'heading', 'Anlage anlegen');
  await button(page, /^Objekt:/).click();
  await hasFocus(page, 'heading', 'Objekte');
  await page.keyboard.press('Escape');
  await hasFocus(page, 'button', 'Objekt: Objekt auswählen');
  await button(page, 'zurück').click();
  await hasFocus(page, 'button', 'anlegen');

  // A record opens also where the server doesn't answer.
  await button(page, 'Suchen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await button(page, 'Suchen').last().click();
  server.fail('*', { kind: 'cutRequest' }, Infinity);
  await page.locator('register-search entry-row > button').first().click();
  await hasFocus(page, 'heading', 'Anlage bearbeiten');
});

test('a phone on its side shows what is typed above its keyboard', async ({ page }) => {
  await openModule(page, 'RListePage');
  await page.setViewportSize({ width: 844, height: 390 });
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  const keyboard = (open: boolean) =>
    page.setViewportSize({ width: 844, height: open ? 150 : 390 });

  const name = page.getByLabel('Raumname');
  await name.tap();
  await keyboard(true);
  const inView = async () => {
    const { y, height } = (await name.boundingBox())!;
    return y >= 0 && y + height <= 150;
  };
  await expect.poll(inView).toBe(true);
  // The bars must not come back under the finger while the keyboard is still there.
  await button(page, /^Kategorie:/).tap();
  await page.locator('such-liste').waitFor();
  await keyboard(false);
  await button(page, 'abbrechen').click();

  await button(page, '+ Gebäude').click();
  await page.locator('ion-alert input').tap();
  await keyboard(true);
  await button(page, 'speichern').last().click({ trial: true });
});

test('suggestions show between their field and the save bar above a keyboard @phones', async ({
  page,
}) => {
  await openModule(page, 'AnListePage');
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  const name = page.getByLabel('Name', { exact: true });
  await name.tap();
  await openKeyboard(page);
  await name.pressSequentially('Hei');
  const last = page.locator('suggest-field .items button').last();
  await last.waitFor();
  const bar = page.locator('ion-footer', { has: button(page, 'Anlage anlegen') });
  const bottomOf = async (part: Locator) => {
    const { y, height } = (await part.boundingBox())!;
    return y + height;
  };
  await expect.poll(async () => (await bottomOf(last)) <= (await bar.boundingBox())!.y).toBe(true);
  const title = page.getByRole('heading', { name: 'Anlage anlegen' });
  expect((await name.boundingBox())!.y).toBeGreaterThan(await bottomOf(title));
});

describe('Ionic’s own names', () => {
  test.override({ built: 'gallery' });

  test('the calendar is named in the language of the screen', async ({ page }) => {
    await page.goto('/fields');
    await button(page, '03.05.2024 8:15').click();
    await button(page, 'nächster Monat').click();
    await button(page, 'Monat und Jahr wählen').click();
    await page.getByRole('slider', { name: 'Jahr' }).waitFor();
    await button(page, 'Tag wählen').click();
    await button(page, '08:15').click();
    await page.getByRole('slider', { name: 'Stunde' }).waitFor();
  });
});
