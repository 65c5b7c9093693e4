import type { Page } from 'playwright-core';

import { agree, choose, openModule, photograph, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const back = (page: Page) => button(page, 'zurück').last().click();
const closed = (page: Page) => page.locator('ion-modal').waitFor({ state: 'detached' });

test('a ticket goes to the server and comes back, and people write about it @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstTicketPage');
  await button(page, 'Anlegen').click();
  await page.getByRole('radio', { name: 'Gebäude' }).click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await button(page, 'übernehmen').click();
  await choose(page, /^Kategorie/, 'Schlüssel');
  await choose(page, /^Standardtext/, 'Schlüssel verloren');
  await button(page, 'anlegen').last().click();
  await page.getByText('Das neue Ticket wurde angelegt!').waitFor();
  await photograph(page);
  await button(page, 'Hochladen').last().click();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await closed(page);
  await page.getByText('kein Ticket vorhanden').waitFor();
  const sent = server.rows('vrk_ticket').at(-1)!;
  expect(sent).toMatchObject({ beschreibung: 'Schlüssel verloren', typ: 'gebaeude' });
  expect(server.photos()).toHaveLength(1);

  await button(page, 'Herunterladen').click();
  const title = `${sent.id} - Schlüssel verloren`;
  await page.locator('download-card').getByRole('button', { name: title }).click();
  await button(page, 'Herunterladen (1)').click();
  await button(page, `Verlauf: ${title}`).click();
  await page.getByText('kein Verlauf').waitFor();

  const message = page.getByRole('textbox', { name: 'Nachricht' });
  const text = 'Keller & Dach = <b>2</b> Schlüssel #7, 50 % + Rest';
  await message.fill(text);
  server.fail('loadVerlauf', { kind: 'cutReply' });
  await button(page, 'senden').click();
  await agree(page, 'Achtung');
  expect(await message.inputValue()).toBe(text);
  await button(page, 'senden').dblclick();
  await page.locator('app-verlauf p').getByText(text).waitFor();
  await message.fill('Und noch viele:' + '\n- einer'.repeat(60));
  await button(page, 'senden').click();
  await button(page, 'aktualisieren').waitFor();
  await back(page);
  await closed(page);

  await button(page, `Verlauf: ${title}`).click();
  const bubbles = page.locator('app-verlauf p');
  await bubbles.first().waitFor();
  expect(await bubbles.count()).toBe(2);
  const end = await bubbles.last().evaluate((last) => last.getBoundingClientRect().bottom);
  expect(end).toBeLessThan(page.viewportSize()!.height);
});
