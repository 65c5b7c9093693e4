import type { Page } from 'playwright-core';

import { addRows, agree, choose, endHidden, openModule, uploaded } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const back = (page: Page) => button(page, 'zurück').last().click();
const notice = (page: Page) => page.locator('unfinished-notice');

test('a new fault that was typed when the app was ended is finished and sent @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstStoPage');
  await button(page, 'Anlegen').click();
  await page.getByRole('radio', { name: 'Gebäude' }).click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await button(page, 'übernehmen').click();
  await page.getByLabel('Beschreibung').fill('Tür klemmt');
  await choose(page, /^Priorität/, 'hoch (4 Stunden)');
  await endHidden(page);

  await notice(page).getByText('Tür klemmt').click();
  await page.getByText('Ihre Eingaben vom letzten Mal sind wieder da').last().waitFor();
  expect(await page.getByLabel('Beschreibung').inputValue()).toBe('Tür klemmt');
  await button(page, 'Priorität: hoch (4 Stunden)').waitFor();
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Störung wurde angelegt!').waitFor();
  await button(page, 'Hochladen').last().click();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  const there = server.rows('vrk_stoerung').filter((each) => each.beschreibung === 'Tür klemmt');
  expect(there).toMatchObject([{ geb_id: expect.any(Number) }]);

  await page.goto('/');
  await page.getByText('Störungsmanager').waitFor();
  expect(await notice(page).innerText()).toBe('');
});

test('what was changed in an installation opens with it, and can be thrown away @phones', async ({
  page,
  server,
}) => {
  const anlage = server.rows('vrk_anlagen').find(({ barcode }) => barcode)!;
  const open = async () => {
    await showCode(page, anlage.barcode!);
    await button(page, 'Scannen').click();
    await page.getByText('Anlage bearbeiten').waitFor();
  };
  await openModule(page, 'AnListePage');
  await open();
  await page.getByLabel('Hersteller').fill('Nordluft');
  await endHidden(page);

  await notice(page).getByText(anlage.name!).waitFor();
  await page.goto('/AnListePage');
  const alert = page.locator('ion-alert', { hasText: 'Noch nicht gespeichert' });
  await alert.getByRole('button', { name: 'später' }).click();
  await open();
  const maker = page.getByLabel('Hersteller');
  await expect.poll(() => maker.inputValue()).toBe('Nordluft');
  // the system loads a page anew that is shown
  await page.waitForTimeout(2000);
  await page.goto('/');

  await button(page, `Löschen: ${anlage.name}`).click();
  await agree(page, 'Möchten Sie sie verwerfen?');
  await expect.poll(() => notice(page).innerText()).toBe('');
  await page.goto('/AnListePage');
  await open();
  expect(await maker.inputValue()).toBe(anlage.hersteller);
  await back(page);
});

test('a room and the fields of its building are gone on with in data collection', async ({
  page,
}) => {
  await openModule(page, 'DaRaumePage');
  await page.getByText('Kein Objekt in Bearbeitung').waitFor();
  const below = { objekt_id: 1000000, gebaeude: 1000000 };
  await addRows(page, {
    vrk_objekte: [{ id: 1000000, kurzname: 'Schule Neu', in_bearbeitung: 1 }],
    vrk_raumbuch_gebaeude: [{ id: 1000000, objekt_id: 1000000, bezeichnung: 'Altbau' }],
    vrk_raumbuch: [{ ...below, id: 1000000, bezeichnung: '1. OG' }],
  });
  await choose(page, /^Objekt:/, 'Schule Neu');
  await choose(page, /^Gebäude:/, 'Altbau');
  await button(page, 'Raum anlegen: 1. OG').click();
  await page.getByLabel('Raumname').fill('Archiv');
  await endHidden(page);
  await notice(page).getByText('Archiv').click();
  await expect.poll(() => page.getByLabel('Raumname').inputValue()).toBe('Archiv');
  await page.getByText('Schule Neu › Altbau › 1. OG').waitFor();
  await back(page);
  await agree(page, 'Möchten Sie sie verwerfen?');

  await page.goto('/DaGebaeudePage');
  await button(page, 'Altbau').first().click();
  await page.getByLabel('Baujahr').fill('1912');
  await endHidden(page);
  await notice(page).getByText('Altbau').click();
  await expect.poll(() => page.getByLabel('Baujahr').inputValue()).toBe('1912');
  await button(page, 'Spezifikationen speichern').click();
  await page.getByText('Die Gebäudespezifikationen wurden aktualisiert!').waitFor();
  await page.goto('/');
  await page.getByText('Störungsmanager').waitFor();
  expect(await notice(page).innerText()).toBe('');
});

test('a reading, a new meter and a message that were typed when the app was ended are gone on with @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'EnListePage');
  const meter = server.rows('vrk_energie').find(({ e_bezeichnung: name }) => /^Haupt/.test(name!))!;
  await addRows(page, {
    vrk_energie: [{ ...meter, id: 1000000, online_id: meter.id, online: 1, in_bearbeitung: 0 }],
  });
  await button(page, `Ablesen: ${meter.e_datensammler}`).click();
  const value = page.getByRole('textbox', { name: 'Zählerstand' });
  await value.fill('20000,5');
  await page.getByRole('textbox', { name: 'Bemerkung' }).fill('Glas beschlagen');
  await endHidden(page);

  await notice(page).getByText(meter.e_datensammler!).click();
  await expect.poll(() => value.inputValue()).toBe('20000,5');
  await button(page, 'speichern').click();
  await page.getByText('Ablesung gespeichert').waitFor();
  await page.getByText('20.000,50').waitFor();
  await back(page);

  await button(page, 'Anlegen').click();
  await choose(page, /^Typ/, 'Raum');
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await page.getByLabel('Bezeichnung').fill('Wasser Küche');
  await page.getByLabel('Faktor').fill('10');
  await endHidden(page);
  await notice(page).getByText('Wasser Küche').click();
  await expect.poll(() => page.getByLabel('Faktor').inputValue()).toBe('10');
  await button(page, 'Gebäude: Haupthaus').waitFor();
  await back(page);
  await agree(page, 'Möchten Sie sie verwerfen?');

  const ticket = server.rows('vrk_ticket')[0]!;
  await page.goto('/MstTicketPage');
  await addRows(page, { vrk_ticket: [{ ...ticket, id: 1000000, online_id: ticket.id }] });
  await button(page, /^Verlauf: /).click();
  const message = page.getByRole('textbox', { name: 'Nachricht' });
  await message.fill('Komme um 9');
  await endHidden(page);
  await notice(page).getByText('Komme um 9').click();
  await expect.poll(() => message.inputValue()).toBe('Komme um 9');
  const bubble = page.locator('app-verlauf .chat p', { hasText: 'Komme um 9' });
  expect(await bubble.count()).toBe(0);
  await button(page, 'senden').click();
  await bubble.waitFor();

  await page.goto('/');
  await page.getByText('Störungsmanager').waitFor();
  expect(await notice(page).innerText()).toBe('');
});

test('a meter is deleted with what was typed for it, and the question says so', async ({
  page,
  server,
}) => {
  await openModule(page, 'EnListePage');
  const meter = { ...server.rows('vrk_energie')[0]!, id: 1000000, online_id: 0, in_bearbeitung: 1 };
  await addRows(page, { vrk_energie: [meter] });
  await button(page, `Ablesen: ${meter.e_datensammler}`).click();
  await page.getByRole('textbox', { name: 'Zählerstand' }).fill('20000');
  await endHidden(page);
  await notice(page).getByText(meter.e_datensammler!).waitFor();
  await page.goto('/EnListePage');
  await page.locator('ion-alert').getByRole('button', { name: 'später' }).click();
  await button(page, `löschen: ${meter.e_datensammler}`).click();
  await agree(
    page,
    'Hier sind Eingaben, die Sie nicht gespeichert haben. Sie gehen dabei verloren!',
  );
  await page.getByText('kein Datensammler vorhanden').waitFor();
  await page.goto('/');
  await page.getByText('Störungsmanager').waitFor();
  expect(await notice(page).innerText()).toBe('');
});
