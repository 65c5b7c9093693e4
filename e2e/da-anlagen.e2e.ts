import type { Page } from 'playwright-core';

import { addRows, agree, choose, openModule } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const lines = (page: Page) => page.locator('tree-list virtual-list .name').allInnerTexts();
const form = (page: Page) => page.locator('record-form').last();
const back = (page: Page) => button(page, 'zurück').last().click();

async function type(page: Page, asked: string, name: string): Promise<void> {
  await page.locator('ion-alert input').fill(name);
  await agree(page, asked);
}

/** Its fields have names that the list has too. */
const opened = (page: Page, title: string) =>
  page.getByRole('heading', { name: title, level: 1 }).waitFor();

async function save(page: Page, said: string): Promise<void> {
  await form(page)
    .getByRole('button', { name: /^((Raum )?anlegen|speichern)$/i })
    .click();
  await page.getByText(said).waitFor();
}

test('an installation is captured with a new room and a component, copied and found again @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'DaAnlagenPage');
  await addRows(page, {
    vrk_objekte: [{ id: 1000000, name: '', kurzname: 'Grundschule Nord', in_bearbeitung: 1 }],
  });
  server.fail('*', { kind: 'cutRequest' }, Infinity);
  await choose(page, /^Objekt/, 'Grundschule Nord');

  // without any building, too
  await button(page, 'Anlegen').click();
  await opened(page, 'Anlage anlegen');
  await choose(page, /^Kategorie:/, '440 Elektrische Anlagen');
  await choose(page, /^Unterkategorie:/, '445 Beleuchtungsanlagen');
  await form(page).getByLabel('Name', { exact: true }).fill('Hoflaterne');
  await save(page, 'Die neue Anlage wurde angelegt!');
  await back(page);
  await expect.poll(() => lines(page)).toEqual(['Hoflaterne']);

  await button(page, '+ Gebäude').click();
  await type(page, 'Gebäude anlegen', 'Turnhalle');
  await page.getByText('Noch keine Anlage').waitFor();

  // a room that is missing is made on the way, with its floor
  await button(page, 'Anlegen').click();
  await form(page).getByLabel('Name', { exact: true }).fill("Müller's Lüfter");
  await choose(page, /^Raum:/, '+ Raum anlegen');
  await opened(page, 'Raum anlegen');
  await choose(page, /^Etage:/, '+ Etage anlegen');
  await type(page, 'Etage anlegen', 'Keller');
  await choose(page, /^Kategorie:/, 'TF Technikflächen');
  await choose(page, /^Unterkategorie:/, 'Lüftungszentrale');
  await form(page).getByLabel('Raumname').fill('Zentrale');
  await save(page, 'Der Raum wurde angelegt!');
  await back(page);
  await button(page, 'Raum: Zentrale').waitFor();
  await save(page, 'Die neue Anlage wurde angelegt!');

  await button(page, 'Bauteil anlegen').last().click();
  await opened(page, 'Bauteil anlegen');
  await form(page).getByLabel('Name', { exact: true }).fill('Motor');
  await save(page, 'Das neue Bauteil wurde angelegt!');
  await back(page);
  await back(page);
  await expect.poll(() => lines(page)).toEqual(["Müller's Lüfter"]);

  await button(page, "Kopieren: Müller's Lüfter").click();
  await agree(
    page,
    "Möchten Sie die Anlage Müller's Lüfter und die zugeordneten Bauteile kopieren?",
  );
  await button(page, 'Raum: Zentrale').waitFor();
  await back(page);

  // a day later
  await page.reload();
  await button(page, 'Gebäude: Turnhalle').waitFor();
  await choose(page, /^Etage:/, 'Keller');
  await choose(page, /^Kategorie:/, '445 Beleuchtungsanlagen');
  await page.getByPlaceholder('Anlagenfilter').fill('KOPIE');
  await page.locator('tree-list .name').getByText("Müller's Lüfter (Kopie)").click();
  await expect.poll(() => lines(page)).toEqual(["Müller's Lüfter (Kopie)", 'Motor']);

  // what is chosen and open stays when something is saved
  await page.locator('tree-list .name').getByText('Motor').click();
  await opened(page, 'Bauteil bearbeiten');
  await form(page).getByLabel('Name', { exact: true }).fill('Ventilator');
  await save(page, 'Das Bauteil wurde aktualisiert!');
  await back(page);
  await expect.poll(() => lines(page)).toEqual(["Müller's Lüfter (Kopie)", 'Ventilator']);
});
