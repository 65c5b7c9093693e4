import type { Page } from 'playwright-core';

import { agree, choose, downloadActivity, openModule, photograph, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const rate = (page: Page, nr: number, level: string) =>
  question(page, nr).getByRole('checkbox', { name: level }).click();
const heading = (page: Page, name: string | RegExp) =>
  page.getByRole('heading', { name }).waitFor();

/** For the first question. */
async function addMeasure(page: Page, beschreibung: string): Promise<void> {
  await question(page, 0).getByRole('button', { name: 'Maßnahmen' }).click();
  await page.getByLabel('Beschreibung').fill(beschreibung);
  await button(page, /^Frist/).click();
  await page.getByRole('button', { name: 'OK', exact: true }).last().click();
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Maßnahme wurde angelegt!').waitFor();
  await button(page, 'zurück').last().click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
}

test('rooms of a service check are rated, and a new one with its floor joins them', async ({
  page,
}) => {
  await openModule(page, 'QsListePage');
  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByText('Jahresprüfung Rathaus').first().click();
  await button(page, 'Herunterladen (1)').click();
  const rooms = button(page, /Unterhaltsreinigung/).filter({ hasText: 'Raumbewertung' });
  await rooms.first().click();

  // nothing was evaluated yet, so the menu is open
  await button(page, 'Altbau').first().click();
  await button(page, 'Erdgeschoss').click();
  await page.locator('tree-menu .row', { hasText: '0.05' }).locator('.gc').waitFor();
  await button(page, /^0.06/).click();
  await heading(page, /^0.06/);
  await page.locator('.element .yc').waitFor();

  await button(page, 'Räume').click();
  await button(page, /^0.07/).click();
  await heading(page, /^0.07/);
  await rate(page, 0, '3');
  await page.locator('.element .yc').waitFor();
  await page.getByLabel('Bemerkung eintragen').fill("Tür 'Nord' klemmt");
  const exchanged = await question(page, 1).locator('h2').innerText();
  await question(page, 1).getByRole('button', { name: 'Frage austauschen' }).click();
  await button(page, 'Sind Fenster und Rahmen sauber?').click();
  await question(page, 1).getByText('Sind Fenster und Rahmen sauber?').waitFor();
  await photograph(page, question(page, 0));
  await addMeasure(page, 'Boden wischen');
  await page.locator('qs-rating-frame bar-button', { hasText: '1' }).click();
  await page.getByText('Boden wischen').waitFor();
  await button(page, 'zurück').last().click();
  await heading(page, /^0.07/);

  await button(page, 'Räume').click();
  await button(page, 'Raum erstellen: Anbau').click();
  await page.getByLabel('Name').first().fill('Abstellraum');
  await choose(page, /^Etagen/, 'Geschoss anlegen');
  await page.getByLabel('Geschossname').fill('Dachboden');
  await button(page, /^Kategorie/)
    .last()
    .click();
  await page.locator('such-liste button').first().click();
  await button(page, 'übernehmen').last().click();
  await heading(page, 'Abstellraum');
  await rate(page, 0, '5');
  await page.locator('.element .yc').waitFor();

  // everything is still there after a restart
  await page.reload();
  await heading(page, 'Abstellraum');
  await button(page, 'Räume').click();
  await button(page, 'Altbau').first().click();
  await button(page, 'Erdgeschoss').click();
  await button(page, /^0.07/).click();
  await heading(page, /^0.07/);
  expect(await page.getByLabel('Bemerkung eintragen').inputValue()).toBe("Tür 'Nord' klemmt");
  await page.getByText('Sind Fenster und Rahmen sauber?').waitFor();
  expect(await page.getByText(exchanged).count()).toBe(0);
});

test('installations of an activity are rated with new components, confirmed and sent', async ({
  page,
  server,
}) => {
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Reinigungsfirma prüfen');
  await button(page, /Technikbewertung/).click();
  await button(page, 'Hauptgebäude').first().click();
  await page.locator('tree-menu .level2 button').first().click();
  await page.locator('tree-menu .level3 .name').first().click();
  await rate(page, 0, '4');
  await page.locator('.element .yc').waitFor();

  await button(page, 'Anlagen/Bauteile').click();
  await button(page, /^Bauteil anlegen/)
    .first()
    .click();
  await page.locator('ion-alert input').fill("Ventil 'Nord'");
  await agree(page, 'Bauteilname');
  await heading(page, "Ventil 'Nord'");
  await rate(page, 0, '2');
  await page.locator('.element .yc').waitFor();
  await addMeasure(page, 'Ventil tauschen');
  await button(page, 'Anlagen/Bauteile').click();
  await button(page, 'Anlage erstellen: kein Gebäude').click();
  await page.getByLabel('Name').first().fill('Notstrom');
  await button(page, /^Kategorie/)
    .last()
    .click();
  await page.locator('such-liste button').first().click();
  await button(page, 'übernehmen').last().click();
  await heading(page, 'Notstrom');

  await page.getByRole('switch', { name: 'Bestätigen' }).click();
  const confirmed = page.getByRole('switch', { name: 'Bestätigt' });
  await confirmed.waitFor();
  await page.reload();
  await confirmed.waitFor();
  await button(page, 'zurück').click();
  const part = page.locator('akt-row').filter({ hasText: 'Technikbewertung' });
  await part.getByLabel('Bestätigt').waitFor();
  await part.getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Aktivität(en) hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  const valve = server
    .rows('vrk_anlagen_teile')
    .find(({ bezeichnung }) => bezeichnung === "Ventil 'Nord'")!;
  const answers = server
    .rows('vrk_betrieb_questions')
    .filter(({ teil_id }) => teil_id === valve.id);
  expect(server.rows('vrk_massnahmen').at(-1)).toMatchObject({
    beschreibung: 'Ventil tauschen',
    mn_art: 'Anlagen',
    teil_id: valve.id,
  });
  expect(answers).toContainEqual(expect.objectContaining({ punkte: 2, anlage_id: 0 }));
});
