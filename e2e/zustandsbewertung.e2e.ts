import type { Page } from 'playwright-core';

import { addAssessment, openAssessment } from './assessment';
import { addRows, choose, openModule, photograph, runSql } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const rate = (page: Page, nr: number, answer: string) =>
  question(page, nr).getByRole('checkbox', { name: answer }).click();
const marker = (page: Page, name: string, colour: string) =>
  page.locator(`tree-menu .row:has-text("${name}") .marker.${colour}`).waitFor();

test('rooms are rated category by category, and what is found there is counted @phones', async ({
  page,
  server,
}) => {
  await openAssessment(page, server, 'Räume Rathaus');
  // measures belong to the assessment, whatever else the user may open
  await runSql(page, "UPDATE lokal_users SET module = replace(module, 'massnahmen', '')");
  const doors = "(SELECT id FROM vrk_categories WHERE name = 'Innentüren')";
  await runSql(page, `UPDATE vrk_raumbuch SET tech_id = ${doors} WHERE bezeichnung = '0.09 WC'`);
  // nothing was evaluated yet, so the menu is open
  await button(page, /^Anbau/).click();
  await button(page, /^Erdgeschoss/).click();
  await button(page, /^0.06 Büro/).click();
  await page.locator('.element .rc').waitFor();
  for (const nr of [0, 1]) await rate(page, nr, '2');
  await question(page, 2).getByRole('button', { name: 'Frage ausblenden' }).click();
  const categories = page.locator('cat-box');
  await categories.nth(2).locator('.gc').waitFor();
  await categories.nth(1).locator('.yc').waitFor();

  await categories.nth(2).getByRole('button').last().click();
  await categories.nth(2).locator('.rc').waitFor();
  await page.locator('.element .yc').waitFor();
  await rate(page, 0, '2');
  await question(page, 0).getByRole('button', { name: 'Maßnahmen' }).click();
  await page.getByLabel('Beschreibung').fill('Wand streichen');
  await button(page, /^Frist/).click();
  await page.getByRole('button', { name: 'OK', exact: true }).last().click();
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Maßnahme wurde angelegt!').waitFor();
  await button(page, 'zurück').last().click();
  await page.locator('category-boxes + div .count').getByText('1').waitFor();

  await button(page, 'Mängel').click();
  await button(page, 'Anlegen').waitFor();
  await button(page, 'zurück').last().click();
  await button(page, /^Räume$/).click();
  await marker(page, '0.06 Büro', 'yc');
  await page.locator('tree-menu').getByRole('searchbox').fill('0.0');
  await marker(page, '0.05 Büro', 'gc');
  // one of a kind that the template asks about begins there
  await button(page, /^0.09 WC/).click();
  await categories.nth(2).getByText('Innentüren').waitFor();
});

test('each building is rated, and the first answer counts against the whole template', async ({
  page,
  server,
}) => {
  await openAssessment(page, server, 'Gebäude Grundschule');
  await button(page, 'Mensa').click();
  await rate(page, 0, '3');
  await page.locator('.element .yc').waitFor();
  expect(await button(page, 'Mängel').count()).toBe(0);
  await button(page, /^Gebäude$/).click();
  await marker(page, 'Mensa', 'yc');
});

test('an object is shown at once, and its activity is confirmed while that is here', async ({
  page,
  server,
}) => {
  await openAssessment(page, server, 'Grundstück Kita', { akt_id: 900 });
  await page.getByRole('heading', { name: 'Kita Am Anger' }).waitFor();
  expect(await page.getByRole('switch').count()).toBe(0);
  await addRows(page, { vrk_aktivitaeten: [{ akt_id: 900, akt_status: 1 }] });
  await rate(page, 0, 'Ja');
  await page.getByRole('switch', { name: 'Bestätigen' }).click();
  await page.reload();
  await page.getByRole('switch', { name: 'Bestätigt' }).waitFor();
  await question(page, 0).getByRole('checkbox', { name: 'Ja', checked: true }).waitFor();
});

test('data collection opens the assessment at its installation, and keeps what was typed', async ({
  page,
  server,
}) => {
  await openModule(page, 'DaAnlagenPage');
  const objekt_id = 1000000;
  const [installation] = server.rows('vrk_anlagen');
  await addRows(page, {
    vrk_objekte: [{ id: objekt_id, name: '', kurzname: 'Grundschule Nord', in_bearbeitung: 1 }],
    vrk_anlagen: [{ id: 1000000, objekt_id, name: 'Lüfter', tech_id: installation.tech_id }],
  });
  await addAssessment(page, server, 'Anlagen Grundschule', { objekt_id, elemente: '[]' });
  await choose(page, /^Objekt/, 'Grundschule Nord');
  await button(page, 'Anlage bearbeiten: Lüfter').click();
  const name = page.locator('record-form').getByLabel('Name', { exact: true });
  await name.fill('Lüfter Nord');
  await button(page, '+ Bewertung').click();
  await page.getByRole('heading', { name: 'Lüfter' }).waitFor();
  // the questions of all kinds of installations read alike
  await page.locator('cat-box').nth(2).getByText('461 Aufzugsanlagen').waitFor();
  const footer = page.locator('evaluation-frame .bar');
  await expect.poll(() => footer.getByRole('button').allInnerTexts()).toEqual(['Fotos']);
  await rate(page, 0, '2');
  await page.locator('.element .yc').waitFor();
  await photograph(page, footer);
  await button(page, 'zurück').last().click();
  await page.locator('evaluation-frame').waitFor({ state: 'detached' });
  expect(await name.inputValue()).toBe('Lüfter Nord');
  await page.locator('record-photos').getByText('1', { exact: true }).waitFor();
});
