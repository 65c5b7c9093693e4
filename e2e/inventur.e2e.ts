import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server.ts';
import { agree, choose, openModule, uploaded } from './device';
import { holdNear, useReader } from './hardware';
import { expect, onPhone, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const back = (page: Page) => button(page, 'zurück').last().click();
const itemOf = (server: TrialServer, name: string) =>
  server.rows('vrk_equipment').find(({ bezeichnung }) => bezeichnung === name)!;

/** The head of a count: all, found, not found, unassigned, elsewhere. */
const counts = (page: Page) => page.locator('run-counts b').allInnerTexts();

/** A device with the whole stock of equipment and one inventory. */
async function takeOver(page: Page, inventory: string): Promise<void> {
  await openModule(page, 'EqListePage');
  await button(page, 'Herunterladen').click();
  await page.getByText('Offline arbeiten').click();
  await button(page, 'Alle Equipments herunterladen').click();
  await page.locator('download-card').waitFor({ state: 'detached' });
  await page.goto('/IListePage');
  await button(page, 'Herunterladen').click();
  await button(page, 'Suchen').click();
  await page.getByRole('checkbox', { name: inventory }).click();
  await button(page, 'Herunterladen (1)').click();
  await page.locator('download-card').waitFor({ state: 'detached' });
}

// a browser alone has a stand-in for the reader
test.skipIf(onPhone)('a building is counted by tags, and goes up', async ({ page, server }) => {
  const [beamer, printer] = ['Beamer', 'Drucker'].map((name) => itemOf(server, name));
  await useReader(page);
  await takeOver(page, 'Inventur Grundschule');
  await button(page, /^Inventur Grundschule/).click();
  await choose(page, /^Gebäude/, 'Hauptgebäude');
  await button(page, /^Start$/).click();
  await holdNear(page, beamer.rfid!, printer.rfid!, 'E2FREI');
  await expect.poll(() => counts(page)).toEqual(['11', '1', '10', '1', '1']);

  await button(page, 'Equipment bearbeiten: Whiteboard ohne Etikett und Tag').click();
  await button(page, /^RFID/).click();
  await page.getByText('E2FREI').click();
  await button(page, 'speichern').last().click();
  await page.getByText('wurde aktualisiert').waitFor();
  await back(page);
  await expect.poll(() => counts(page)).toEqual(['11', '2', '9', '0', '1']);

  await button(page, /weitere/).click();
  await page.getByText('Drucker').click();
  await choose(page, /^Objekt/, 'Grundschule Lindenstraße');
  await choose(page, /^Gebäude/, 'Hauptgebäude');
  await button(page, 'speichern').last().click();
  await page.getByText('wurde aktualisiert').waitFor();
  await back(page);
  await expect.poll(() => counts(page)).toEqual(['12', '3', '9', '0', '0']);

  // a reader in a corridor hears hundreds: a phone draws only those in view
  await holdNear(page, ...Array.from({ length: 200 }, (_, i) => `E2${i}`));
  await expect.poll(() => counts(page), { timeout: 5000 }).toEqual(['12', '3', '9', '200', '0']);
  await button(page, /unzugeordnet/i).click();
  await page.getByText('E20', { exact: true }).waitFor();
  expect(await page.locator('app-popoverliste ion-item').count()).toBeLessThan(50);
  await button(page, 'schließen').click();

  // another place: what was marked is for this one
  await button(page, /^Stopp$/).click();
  await choose(page, /^Gebäude/, 'Turnhalle');
  await page.locator('ion-alert').waitFor();
  await page.keyboard.press('Escape');
  await choose(page, 'Gebäude: Hauptgebäude', 'Turnhalle');
  await agree(page, 'Möchten Sie die Änderungen speichern?');
  await page.getByText('tippen Sie auf „Start“').waitFor();
  await back(page);
  await button(page, /^Übersicht/).click();
  await page.locator('.gebaeude', { hasText: 'Hauptgebäude' }).getByText('3/12').waitFor();
  await back(page);

  await page.getByRole('checkbox', { name: 'Inventur Grundschule' }).click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Inventur hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('keine Inventur vorhanden').waitFor();
  const board = itemOf(server, 'Whiteboard ohne Etikett und Tag');
  expect([board.rfid, itemOf(server, 'Drucker').objekt_id]).toEqual(['E2FREI', 1]);
  const found = server
    .rows('vrk_equipment_inventur_detail')
    .filter(({ objekt_id, vorhanden }) => objekt_id === 1 && vorhanden)
    .map(({ equipment_id }) => equipment_id);
  expect(found).toEqual(expect.arrayContaining([beamer.id, board.id, printer.id]));
});

test('without a reader items are ticked; an inventory is deleted once its lock has ended @phones', async ({
  page,
  server,
}) => {
  await takeOver(page, 'Inventur Turnhalle');
  await button(page, /^Inventur Turnhalle/).click();
  await choose(page, /^Gebäude/, 'Turnhalle');
  await button(page, /^Start$/).click();
  await page.getByRole('checkbox', { name: 'Sprungkasten' }).click();
  await back(page);
  await agree(page, 'Möchten Sie die Änderungen speichern?');
  await page.getByText('3/20').waitFor();

  server.fail('setAppNull', { kind: 'errorBefore' });
  await button(page, 'löschen: Inventur Turnhalle').click();
  await agree(page, 'Möchten Sie die Inventur löschen?');
  await agree(page, 'Die Inventur konnte nicht gelöscht werden');
  await button(page, 'löschen: Inventur Turnhalle').click();
  await agree(page, 'Möchten Sie die Inventur löschen?');
  await page.getByText('keine Inventur vorhanden').waitFor();
});
