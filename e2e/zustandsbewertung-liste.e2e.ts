import type { Page } from 'playwright-core';

import { agree, choose, openModule } from './device';
import { expect, test } from './setup';

const OBJECT = 'Grundschule Lindenstraße';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const row = (page: Page, text: string) =>
  page.locator('list-card entry-row').filter({ hasText: text });
const rate = (page: Page) =>
  page.locator('fragen-box section').first().getByRole('checkbox', { name: 'Ja' }).click();

/** Makes an assessment, which is opened then. */
async function create(page: Page, name: string, kind: string): Promise<void> {
  await openModule(page, 'ZbListePage');
  await page.getByText('keine Zustandsbewertung vorhanden').waitFor();
  await button(page, 'Anlegen').click();
  await choose(page, /^Admin:/, 'Krause, Martina');
  await choose(page, /^Objekt:/, OBJECT);
  await page.getByRole('radio', { name: kind }).click();
  await page.getByLabel('Bezeichnung').fill(name);
  await choose(page, /^Template:/, 'Zustand des Innenausbaus');
  await page.getByText('Noch nötig: Variante', { exact: true }).waitFor();
  await choose(page, /^Variante:/, 'Ja/Nein');
  await page.getByLabel('Teilnehmende').fill("Frau O'Neill");
  await button(page, 'anlegen').last().dblclick();
  await page.waitForURL(/ZbMenuNbewertungPage/);
}

/** Sends it from the list, finds it on the server, takes it over and opens it. */
async function thereAndBack(page: Page, name: string): Promise<void> {
  await button(page, 'zurück').last().click();
  await row(page, name).getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Zustandsbewertung hochladen?');
  await agree(page, '1 Eintrag ist hochgeladen.');
  await row(page, name).waitFor({ state: 'detached' });
  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByRole('button', { name }).click();
  await button(page, 'Herunterladen (1)').click();
  await row(page, name).getByRole('button', { name }).first().click();
  await page.waitForURL(/ZbMenuNbewertungPage/);
}

test('an assessment of chosen rooms goes up and comes back with those that were never opened', async ({
  page,
  server,
}) => {
  const name = "Räume 'Nord'";
  await create(page, name, 'Raum');
  await button(page, 'Raum auswählen').click();
  const chooser = page.locator('app-zb-auswahlhelper');
  await button(page, /^Gebäude:/).click();
  await page.locator('such-liste').getByText('Mensa', { exact: true }).click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  const rooms = chooser.locator('such-liste button');
  const names = [await rooms.nth(0).innerText(), await rooms.nth(1).innerText()];
  for (const nr of [0, 1]) await rooms.nth(nr).click();
  await button(page, 'auswählen (2)').click();
  await page.getByRole('heading', { name: names[0] }).waitFor();
  await rate(page);
  await page.locator('.element .yc').waitFor();

  await thereAndBack(page, name);
  expect(server.rows('vrk_spezifikation_value_zb').at(-1)).toMatchObject({ value: "Frau O'Neill" });
  await page.getByRole('heading', { name: names[0] }).waitFor();
  await page.locator('.element .yc').waitFor();
  await button(page, /^Räume$/).click();
  await page.locator('tree-menu').getByText(names[1]).waitFor();
});

test('an installation that was made in the assessment is still one of its elements afterwards', async ({
  page,
  server,
}) => {
  const name = 'Technik Mensa';
  await create(page, name, 'Anlage');
  await button(page, 'Anlage erstellen: Mensa').click();
  await page.getByLabel('Name').fill('Lüfter 9');
  await button(page, /^Kategorie/)
    .last()
    .click();
  await page.locator('such-liste button').first().click();
  await button(page, 'übernehmen').last().click();
  await page.getByRole('heading', { name: 'Lüfter 9' }).waitFor();
  await rate(page);
  await page.locator('.element .yc').waitFor();

  await thereAndBack(page, name);
  await page.getByRole('heading', { name: 'Lüfter 9' }).waitFor();
  await page.locator('.element .yc').waitFor();
  const made = server.rows('vrk_anlagen').find((each) => each.name === 'Lüfter 9')!;
  expect(server.rows('vrk_zustandsbewertung_detail').at(-1)!.anlage_id).toBe(made.id);
});
