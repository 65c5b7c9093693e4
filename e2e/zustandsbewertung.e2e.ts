import type { Page } from 'playwright-core';

import { addAssessment, openAssessment } from './assessment';
import { addRows, agree, choose, openModule } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const rate = (page: Page, nr: number, answer: string) =>
  question(page, nr).getByRole('checkbox', { name: answer }).click();
const marker = (page: Page, name: string, colour: string) =>
  page.locator(`tree-menu .row:has-text("${name}") .marker.${colour}`).waitFor();

test('rooms are rated category by category, and what is found there is counted', async ({
  page,
  server,
}) => {
  await openAssessment(page, server, 'Räume Rathaus');
  // nothing was evaluated yet, so the menu is open
  await button(page, /^Anbau/).click();
  await button(page, /^Erdgeschoss/).click();
  await button(page, /^0.06 Büro/).click();
  await page.locator('.element .rc').waitFor();
  for (const nr of [0, 1]) await rate(page, nr, '2');
  await question(page, 2).getByRole('button', { name: 'Frage ausblenden' }).click();
  await page.locator('.element .gc').waitFor();
  const categories = page.locator('cat-box');
  await categories.nth(2).locator('.gc').waitFor();
  await categories.nth(1).locator('.yc').waitFor();

  await categories.nth(2).getByRole('button').last().click();
  await page.locator('.element .yc').waitFor();
  await question(page, 0).getByRole('button', { name: 'Maßnahmen' }).click();
  await page.getByLabel('Beschreibung').fill('Wand streichen');
  await button(page, /^Frist/).click();
  await page.getByRole('button', { name: 'OK', exact: true }).last().click();
  await page.locator('mst-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Maßnahme wurde angelegt!').waitFor();
  await button(page, 'zurück').last().click();
  await page.locator('category-boxes + div .count').getByText('1').waitFor();

  await button(page, 'Mängel').click();
  await button(page, 'Anlegen').waitFor();
  await button(page, 'zurück').last().click();
  await button(page, /^Räume$/).click();
  await marker(page, '0.06 Büro', 'yc');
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
  const footer = page.locator('evaluation-frame .bar');
  expect(await footer.getByRole('button').allInnerTexts()).toEqual(['Fotos']);
  await rate(page, 0, '2');
  await page.locator('.element .yc').waitFor();
  await button(page, 'zurück').last().click();
  await page.locator('evaluation-frame').waitFor({ state: 'detached' });
  expect(await name.inputValue()).toBe('Lüfter Nord');
});

test('rooms that were chosen, made or rated in an assessment reach the server, and come back with it', async ({
  page,
  server,
}) => {
  await openModule(page, 'ZbListePage');
  await button(page, 'Anlegen').click();
  await choose(page, /^Admin:/, 'Krause, Martina');
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await page.locator('kind-field').getByText('Raum', { exact: true }).click();
  await page.getByLabel('Bezeichnung').fill('Räume 2027');
  await choose(page, /^Template:/, 'Zustand des Innenausbaus');
  await choose(page, /^Variante:/, 'Punkte: 5, Standard');
  await button(page, 'anlegen').last().click();

  await button(page, 'Raum auswählen').click();
  await button(page, /^Gebäude:/).click();
  await page.locator('such-liste').getByText('Mensa', { exact: true }).click();
  await button(page, /^OK$/).click();
  for (const name of ['0.01 Eingangshalle', '0.02 Flur'])
    await page.locator('such-liste').getByText(name).click();
  await button(page, /^auswählen/).click();
  await page.getByRole('heading', { name: '0.01 Eingangshalle' }).waitFor();
  await rate(page, 0, '2');
  await button(page, /^Räume$/).click();
  await button(page, 'Raum erstellen: Mensa').click();
  await page.getByLabel('Name').fill('Kühlraum');
  await button(page, /^Kategorie/)
    .last()
    .click();
  await page.locator('such-liste').getByText('Lager', { exact: true }).click();
  await button(page, 'übernehmen').last().click();
  await page.getByRole('heading', { name: 'Kühlraum' }).waitFor();
  await rate(page, 0, '4');
  await button(page, 'zurück').last().click();

  const row = page.locator('list-card entry-row').filter({ hasText: 'Räume 2027' });
  await row.getByText(/^2\W+15\W+3$/).waitFor();
  await row.getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Zustandsbewertung hochladen?');
  await agree(page, '1 Eintrag ist hochgeladen.');
  const { id } = server.rows('vrk_raumbuch').find(({ bezeichnung }) => bezeichnung === 'Kühlraum')!;
  expect(server.rows('vrk_zustandsbewertung_questions').slice(-2)).toMatchObject([
    { punkte: 2 },
    { punkte: 4, raum_id: id },
  ]);

  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByRole('button', { name: 'Räume 2027' }).last().click();
  await button(page, 'Herunterladen (1)').click();
  await row.getByRole('button', { name: 'Räume 2027' }).first().click();
  // the last one, by its new id
  await page.getByRole('heading', { name: 'Kühlraum' }).waitFor();
  await question(page, 2).waitFor();
  await button(page, /^Räume$/).click();
  await marker(page, 'Kühlraum', 'yc');
  await marker(page, '0.01 Eingangshalle', 'yc');
  await marker(page, '0.02 Flur', 'rc');
});
