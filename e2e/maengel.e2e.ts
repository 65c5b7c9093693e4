import type { Page } from 'playwright-core';

import { agree, choose, openModule, photograph } from './device';
import { openedBy, showCode } from './hardware';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const back = (page: Page) => button(page, 'zurück').last().click();
const list = (page: Page) => page.locator('app-mst-mgl list-card');
const titles = (page: Page) => list(page).locator('entry-row strong').allInnerTexts();

/** In the list of an installation, which the form shows then. */
async function addDefect(page: Page, text: string): Promise<void> {
  await list(page).getByRole('button', { name: 'Anlegen' }).click();
  await choose(page, /^Mangeltyp/, 'Brandschutz');
  await page.getByLabel('Beschreibung').fill(text);
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Der neue Mangel wurde angelegt!').waitFor();
}

test('defects of an installation are recorded, sent, found again and taken over @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'AnListePage');
  const anlage = server.rows('vrk_anlagen').find(({ geb_id, barcode }) => geb_id === 1 && barcode)!;
  await showCode(page, `${anlage.barcode}`);
  await button(page, 'Scannen').click();
  const defects = button(page, /^(\d )?Mängel/);
  await defects.click();
  await page.getByText('Auf diesem Gerät ist dazu kein Mangel').waitFor();
  await addDefect(page, 'Schott <offen>');
  await photograph(page);
  await back(page);
  await addDefect(page, 'Kabel lose');
  await back(page);
  await expect.poll(() => titles(page)).toEqual(['Schott <offen>', 'Kabel lose']);
  await back(page);
  await defects.getByText('2').click();

  await page.getByText('alle auswählen').click();
  server.fail('uploadmst', { kind: 'skips', id: 1000001 });
  await button(page, 'Hochladen (2)').click();
  await agree(page, 'Möchten Sie 2 Mängel hochladen?');
  await agree(page, /1 Eintrag ist hochgeladen.*Mangel Kabel lose/);
  await expect.poll(() => titles(page)).toEqual(['Kabel lose']);
  server.fail('setAppNull', { kind: 'errorBefore' });
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie den Mangel hochladen?');
  await agree(page, /keine klare Antwort.*: Mangel Kabel lose/);
  await agree(page, /1 Eintrag ist hochgeladen.*Die Mängel sind für andere noch gesperrt/);
  await page.getByText('Auf diesem Gerät ist dazu kein Mangel').waitFor();
  expect(server.photos()).toHaveLength(1);
  await back(page);
  await expect.poll(() => defects.innerText()).not.toMatch(/\d/);

  await page.goto('/MstMglPage');
  await button(page, 'Herunterladen').click();
  const results = page.locator('download-card virtual-list');
  await results.waitFor();
  const found = results.locator('entry-row', { hasText: 'Schott <offen>' });
  while (!(await found.count())) {
    // only what is in view is drawn
    await results.evaluate((rows) => rows.scrollBy(0, 600));
    await page.waitForTimeout(50);
  }
  await found.getByRole('button').click();
  await button(page, 'Herunterladen (1)').click();
  await list(page).getByText('Schott <offen>').click();
  await button(page, 'Fotos').getByText('1').click();
  await page.locator('photo-tile img').waitFor();
  await back(page);

  await button(page, 'Pläne').click();
  expect(await openedBy(button(page, 'Feuerwehrplan.pdf'))).toMatch(/^blob:|Feuerwehrplan\.pdf$/);
  // it is a web page, which could read the login in a window of the browser
  expect(await openedBy(button(page, 'Hausordnung.pdf'))).toMatch(/Hausordnung\.pdf$/);
});
