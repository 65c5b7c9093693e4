import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server.ts';
import { agree, choose, openModule, photograph, runSql, store, uploaded } from './device';
import { showCode, standInPrinter } from './hardware';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const form = (page: Page) => page.locator('app-eq-edit');
const rowOf = (page: Page, name: string) => page.locator('entry-row', { hasText: name });
const named = (server: TrialServer, name: string) =>
  server.rows('vrk_equipment').filter(({ bezeichnung }) => bezeichnung === name);

async function back(page: Page): Promise<void> {
  await form(page).getByRole('button', { name: 'zurück' }).click();
  await form(page).waitFor({ state: 'detached' });
}

test('equipment is made, labelled and photographed, another one taken over, and both go up @phones', async ({
  page,
  server,
}) => {
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ objekt_id }) => objekt_id === 2)!;
  const rooms = server.rows('vrk_raumbuch');
  const floor = rooms.find(({ geschoss, gebaeude }) => !geschoss && gebaeude === building.id)!;
  const room = rooms.find(({ geschoss }) => geschoss === floor.id)!;
  await openModule(page, 'EqListePage');
  await button(page, 'Scannen').waitFor();
  await store(page, 'printername', 'ZD410');
  await runSql(page, 'UPDATE vrk_druckerkonf SET aktiv = 1');
  await button(page, 'Anlegen').click();
  const printer = await standInPrinter(page, 'ZD410');
  await form(page).getByRole('textbox', { name: 'Bezeichnung' }).fill("Stuhl 'rot'");
  await choose(page, /^Objekt:/, 'Rathaus Bahnhofstraße');
  await choose(page, /^Gebäude:/, building.bezeichnung!);
  await button(page, 'Raum auswählen').click();
  await page.locator('such-liste').getByText(room.bezeichnung!, { exact: true }).first().click();
  await form(page).getByRole('textbox', { name: 'Anzahl' }).fill('3');
  await button(page, 'anlegen').click();
  await page.getByText('Das neue Equipment wurde angelegt!').waitFor();
  await photograph(page, form(page));
  await button(page, 'Etikett drucken').click();
  await agree(page, 'Wie viele Etiketten');
  await expect.poll(async () => (await printer.received()).join()).toContain('^PQ3');
  await back(page);

  const beamer = named(server, 'Beamer')[0]!;
  await showCode(page, beamer.barcode!);
  await button(page, 'Scannen').click();
  await form(page).getByRole('button', { name: 'herunterladen' }).click();
  await agree(page, 'Möchten Sie das Equipment herunterladen?');
  await agree(page, 'Das Equipment wurde heruntergeladen.');
  await form(page).getByRole('textbox', { name: 'Hersteller' }).fill('Lichtwerk');
  await button(page, 'speichern').click();
  await page.getByText('wurde aktualisiert').waitFor();
  await back(page);

  await page.getByText('alle auswählen').click();
  await button(page, 'Hochladen (2)').click();
  await agree(page, 'Möchten Sie 2 Equipments hochladen?');
  await uploaded(page, 'hochgeladen');
  await page.getByText('kein Equipment vorhanden').waitFor();
  expect(named(server, 'Beamer')).toMatchObject([{ id: beamer.id, hersteller: 'Lichtwerk' }]);
  expect(named(server, "Stuhl 'rot'")).toMatchObject([
    { anzahl: 3, objekt_id: 2, gebaeude_id: building.id, raum_id: room.id },
  ]);
});

test('the whole stock is worked on offline; it goes when all of it is on the server', async ({
  page,
  server,
}) => {
  await openModule(page, 'EqListePage');
  await button(page, 'Herunterladen').click();
  await page.getByText('Offline arbeiten').click();
  // longer than one line of a phone
  const title = page.locator('download-card ion-title span');
  expect(await title.evaluate((text) => text.scrollWidth - text.clientWidth)).toBe(0);
  expect(await title.evaluate((text) => text.scrollHeight - text.clientHeight)).toBe(0);
  await button(page, 'Alle Equipments herunterladen').click();
  await page.getByText('Alle Equipments sind auf dem Gerät.').waitFor();
  await page.reload();
  await page.getByLabel('Bezeichnung').fill('mattenw');
  await page.getByRole('checkbox', { name: 'nur geänderte' }).click();
  await button(page, 'filtern').click();
  await rowOf(page, 'Mattenwagen').click();
  await photograph(page, form(page));
  await back(page);

  await button(page, 'Online').click();
  await agree(page, 'Es müssen zuerst alle bearbeiteten oder neuen Equipments hochgeladen werden');
  await rowOf(page, 'Mattenwagen').getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie das Equipment hochladen?');
  await uploaded(page, 'hochgeladen');

  server.fail('loadEq', { kind: 'cutReply' });
  await showCode(page, 'unbekannt');
  await button(page, 'Scannen').click();
  await agree(page, 'Das Equipment wurde nicht gefunden');
  await page.context().setOffline(true);
  await button(page, 'Online').click();
  await agree(page, 'Achtung!');
  await rowOf(page, 'Mattenwagen').waitFor();
  await page.context().setOffline(false);
  await button(page, 'Online').click();
  await agree(page, 'Jetzt können Equipments heruntergeladen werden');
  await button(page, 'Herunterladen').waitFor();
  expect(named(server, 'Mattenwagen')).toHaveLength(1);
});

test('an activity is taken over from the form of its equipment, which closes for it', async ({
  page,
  server,
}) => {
  await openModule(page, 'EqListePage');
  await showCode(page, named(server, 'Anlegeleiter 4 m')[0]!.barcode!);
  await button(page, 'Scannen').click();
  // they come late, and nothing moves for them
  await page.locator('record-field:last-of-type ~ record-activities activity-row').last().waitFor();
  await page.getByRole('checkbox', { name: 'Monatsprüfung Leitern' }).click();
  await button(page, 'Aktivitäten herunterladen').click();
  await page.locator('ion-alert').getByRole('button', { name: 'nein' }).click();
  await page.getByText('lokale Aktivitäten').waitFor();
  expect(await page.getByText('Monatsprüfung Leitern').count()).toBe(0);

  // anywhere on the row, as in every list
  await page.locator('activity-row').filter({ hasText: 'Leiter' }).first().click();
  await form(page).waitFor({ state: 'detached' });
  await page.getByText('Allgemeiner Zustand').waitFor();
});
