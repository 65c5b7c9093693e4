import type { Page } from 'playwright-core';

import { colleague } from './colleague';
import { agree, choose, openModule, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const row = (page: Page, text: string) =>
  page.locator('list-card entry-row').filter({ hasText: text });

async function takeOver(page: Page, name: string): Promise<void> {
  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByRole('button', { name }).click();
  await button(page, 'Herunterladen (1)').click();
  await row(page, name).getByRole('button', { name }).first().click();
  await page.waitForURL(/ZbMenuNbewertungPage/);
}

test('an installation that was made in an assessment is still one of its elements under its new id', async ({
  page,
  server,
}) => {
  const name = "Technik 'Mensa'";
  await openModule(page, 'ZbListePage');
  await page.getByText('keine Zustandsbewertung vorhanden').waitFor();
  await button(page, 'Anlegen').click();
  await choose(page, /^Admin:/, 'Krause, Martina');
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await page.getByRole('radio', { name: 'Anlage' }).click();
  await page.getByLabel('Bezeichnung').fill(name);
  await choose(page, /^Template:/, 'Zustand der Technik');
  await page.getByText('Noch nötig: Variante', { exact: true }).waitFor();
  await choose(page, /^Variante:/, 'Ja/Nein');
  await page.getByLabel('Teilnehmende').fill("Frau O'Neill");
  await button(page, 'anlegen').last().dblclick();

  await button(page, 'Anlage erstellen: Mensa').click();
  await page.getByLabel('Name').fill('Lüfter 9');
  await button(page, /^Kategorie/)
    .last()
    .click();
  await page.locator('such-liste button').first().click();
  await button(page, 'übernehmen').last().click();
  await page.getByRole('heading', { name: 'Lüfter 9' }).waitFor();
  const answer = page.locator('fragen-box section').first().getByRole('checkbox', { name: 'Ja' });
  await answer.click();
  await page.locator('.element .yc').waitFor();
  await button(page, 'zurück').last().click();

  await row(page, name).getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Zustandsbewertung hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await row(page, name).waitFor({ state: 'detached' });
  const made = server.rows('vrk_anlagen').find((each) => each.name === 'Lüfter 9')!;
  expect(server.rows('vrk_zustandsbewertung_detail').at(-1)!.anlage_id).toBe(made.id);
  expect(server.rows('vrk_spezifikation_value_zb').at(-1)!.value).toBe("Frau O'Neill");

  await takeOver(page, name);
  await page.getByRole('heading', { name: 'Lüfter 9' }).waitFor();
  await page.locator('.element .yc').waitFor();
});

test('an assessment that comes without defects is on the device all the same, and kept for it', async ({
  page,
  server,
}) => {
  const name = 'Räume Rathaus';
  await openModule(page, 'ZbListePage');
  server.fail('downloadZB', { kind: 'lacks', part: 'mangel' });
  await takeOver(page, name);
  await button(page, /^Anbau/).waitFor();
  const found = await (await colleague(server))('loadZB', {});
  expect(found).not.toContainEqual(expect.objectContaining({ zb_bezeichnung: name }));
});
