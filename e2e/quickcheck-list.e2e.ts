import type { Page } from 'playwright-core';

import { addRows, agree, choose, openModule, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const row = (page: Page, text: string) =>
  page.locator('list-card entry-row').filter({ hasText: text });

test('a quick check is made with a random sample, goes up, is found and taken over @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'QcListePage');
  await page.getByText('kein Check vorhanden').waitFor();
  await button(page, 'Anlegen').click();
  const name = "Rundgang 'Keller'";
  await page.getByLabel('Checkname').fill(name);
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await choose(page, /^Template:/, 'Raumreinigung nach Raumart (S)');
  await choose(page, /^Variante:/, 'Punkte: 5, Standard');
  await page.getByRole('checkbox', { name: 'zufällige Auswahl' }).click();
  await page.getByLabel('Anzahl').fill('3');
  await button(page, 'anlegen').last().dblclick();
  await page.waitForURL(/QcMenuSbewertungPage/);

  // another one belongs to an activity that is still here
  await page.goto('/QcListePage');
  await row(page, name).waitFor();
  await addRows(page, {
    vrk_aktivitaeten: [{ akt_id: 9, akt_name: 'Monatsrundgang' }],
    vrk_raumbuch_quickcheck: [{ id: 8, bezeichnung: 'Flure', typ: 'raum', akt_id: 9 }],
  });
  await row(page, 'Monatsrundgang').waitFor();
  await page.getByRole('checkbox', { name: 'alle auswählen' }).click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie den Check hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await row(page, name).waitFor({ state: 'detached' });
  await row(page, 'Flure').waitFor();
  const sent = server.rows('vrk_raumbuch_quickcheck').at(-1)!;
  expect(sent).toMatchObject({ bezeichnung: name, special: 1, maxanzahl: 3 });
  expect(JSON.parse(sent.elemente!)).toHaveLength(3);

  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByRole('button', { name }).click();
  await button(page, 'Herunterladen (1)').click();
  await row(page, name).getByRole('button', { name }).first().click();
  await page.waitForURL(/QcMenuSbewertungPage/);
});
