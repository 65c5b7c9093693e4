import type { Page } from 'playwright-core';

import { addRows, agree, choose, openModule, photograph, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const names = (page: Page, where: string) => page.locator(`${where} entry-row`).allInnerTexts();

async function type(page: Page, asked: string, name: string): Promise<void> {
  const alert = page.locator('ion-alert', { hasText: asked });
  await alert.locator('input:focus').fill(name);
  await page.keyboard.press('Enter');
  await alert.waitFor({ state: 'detached' });
}

test('buildings are made with their floors, described, photographed and deleted', async ({
  page,
}) => {
  await openModule(page, 'DaObjektePage');
  for (const name of ['Altes Rathaus', 'Grundschule Nord']) {
    await button(page, 'Anlegen').click();
    await type(page, 'Objekt anlegen', name);
  }
  await button(page, 'Grundschule Nord').first().click();
  await button(page, /^Gebäude$/).click();
  await page.waitForURL('/DaGebaeudePage');
  for (const name of ['Turnhalle', "Haupt'haus <b>", ' ']) {
    await button(page, 'Anlegen').click();
    await type(page, 'Gebäude anlegen', name);
  }
  await expect.poll(() => names(page, 'list-frame')).toEqual(["Haupt'haus <b>", 'Turnhalle']);

  await button(page, "Haupt'haus").first().click();
  for (const name of ['KG', 'EG', '1. OG']) {
    await button(page, '+ Etage').click();
    await type(page, 'Etage anlegen', name);
  }
  await button(page, 'KG').first().click();
  await type(page, 'Etage bearbeiten', 'Keller');
  await button(page, 'löschen: EG').click();
  await agree(page, 'Möchten Sie die Etage EG und die zugeordneten Räume löschen?');
  await expect.poll(() => names(page, 'place-card')).toEqual(['1. OG', 'Keller']);

  // what is typed stays until it is saved or given up
  const year = page.getByLabel('Baujahr');
  await year.fill('1912');
  await choose(page, /^Gebäude/, 'Turnhalle');
  await page.locator('ion-alert', { hasText: 'verwerfen' }).getByText('abbrechen').click();
  expect(await year.inputValue()).toBe('1912');
  await button(page, 'Spezifikationen speichern').click();
  await page.getByText('Die Gebäudespezifikationen wurden aktualisiert!').waitFor();
  await photograph(page);
  await button(page, /^1 Fotos/).waitFor();
  await button(page, 'Umbenennen').click();
  await type(page, 'Gebäude bearbeiten', 'Altbau');
  await choose(page, /^Gebäude/, 'Turnhalle');
  await page.getByText('Noch keine. Legen Sie unten die erste an.').waitFor();
  await choose(page, /^Gebäude/, 'Altbau');
  await expect.poll(() => year.inputValue()).toBe('1912');

  await button(page, 'zurück').last().click();
  await button(page, 'löschen: Altbau').click();
  await agree(page, 'Gebäude Altbau löschen? Seine Etagen und Räume werden mit gelöscht.');
  await expect.poll(() => names(page, 'list-frame')).toEqual(['Turnhalle']);

  // a choice that is made here isn't remembered
  await choose(page, /^Objekt:/, 'Altes Rathaus');
  await page.getByText('Noch kein Gebäude').waitFor();
  await page.reload();
  await page.getByText('Turnhalle').waitFor();
});

test('nothing is made while an upload gives records their ids', async ({ page, server }) => {
  const floor = server.rows('vrk_raumbuch').find(({ geschoss }) => !geschoss)!;
  await openModule(page, 'RListePage');
  await addRows(page, {
    vrk_objekte: [{ id: 1000000, kurzname: 'Grundschule Nord', name: '', in_bearbeitung: 1 }],
    vrk_raumbuch: [
      {
        id: 1000000,
        objekt_id: floor.objekt_id as number,
        geschoss: floor.id,
        bezeichnung: 'Archiv',
        in_bearbeitung: 1,
      },
    ],
  });
  await page.getByText('alle auswählen').click();
  server.fail('daUpload', { kind: 'slow', ms: 10_000 });
  const sent = page.waitForRequest(/daUpload/);
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'hochladen?');
  const progress = page.getByRole('alertdialog').and(page.locator('.progressclass'));
  await sent;
  await page.touchscreen.tap(195, 40);
  await progress.waitFor({ state: 'detached' });

  await button(page, 'Module').click();
  await page.getByText('Datenaufnahme').click();
  await page.locator('ion-modal').getByText('Gebäude', { exact: true }).click();
  await choose(page, /^Objekt:/, 'Grundschule Nord');
  await button(page, 'Anlegen').click();
  await progress.waitFor();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await button(page, 'Anlegen').click();
  await type(page, 'Gebäude anlegen', 'Turnhalle');
  await expect.poll(() => names(page, 'app-dagebaeude')).toEqual(['Turnhalle']);
});
