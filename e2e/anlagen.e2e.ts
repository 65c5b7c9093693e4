import type { Page } from 'playwright-core';

import { colleague } from './colleague';
import { agree, choose, goBack, openModule, photograph, uploaded } from './device';
import { showCode } from './hardware';
import { describe, expect, test } from './setup';

const CODE = 'A&1#2';
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const rows = (page: Page, card = 'list-card') => page.locator(`${card} entry-row > button`);
const back = (page: Page) => button(page, 'zurück').last().click();
const said = (page: Page, text: string) => page.getByText(text).waitFor();

/** Fills in what a new installation needs, and saves it. */
async function addAnlage(page: Page, name: string): Promise<void> {
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Kategorie:/, '430 Raumlufttechnische Anlagen');
  await choose(page, /^Unterkategorie:/, '431 Lüftungsanlagen');
  await page.getByLabel('Name', { exact: true }).fill(name);
  await button(page, 'Anlage anlegen').click();
  await said(page, 'Die neue Anlage wurde angelegt!');
}

async function addBauteil(page: Page, name: string): Promise<void> {
  await button(page, 'Bauteil anlegen').click();
  const form = page.locator('record-form').nth(1);
  await form.getByLabel('Name', { exact: true }).fill(name);
  await form.getByRole('button', { name: 'Bauteil anlegen' }).click();
  await said(page, 'Das neue Bauteil wurde angelegt!');
  await back(page);
}

async function find(page: Page, name: string): Promise<void> {
  await button(page, 'Suchen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.keyboard.press('Enter');
}

describe('without a network', () => {
  test('an installation is made, labelled, photographed, found, changed and deleted @phones', async ({
    page,
    server,
  }) => {
    await openModule(page, 'AnListePage');
    await said(page, 'keine Anlage vorhanden');
    server.fail('*', { kind: 'cutRequest' }, Infinity);

    await addAnlage(page, "Müller's Lüfter");
    await showCode(page, CODE);
    await button(page, 'Code scannen').click();
    await page.locator('code-row').getByText(CODE).waitFor();
    await photograph(page);
    await addBauteil(page, 'Motor');
    await addBauteil(page, 'filter');
    const bauteile = page.locator('anlage-bauteile entry-row');
    await expect.poll(() => bauteile.allInnerTexts()).toEqual(['filter', 'Motor']);
    await button(page, 'Löschen: filter').click();
    await agree(page, 'Möchten Sie das Bauteil filter löschen?');
    await expect.poll(() => bauteile.allInnerTexts()).toEqual(['Motor']);
    await back(page);
    await expect.poll(() => rows(page).allInnerTexts()).toEqual(["Müller's Lüfter (1)"]);

    await button(page, 'Scannen').click();
    await said(page, 'Anlage bearbeiten');
    await page.getByLabel('Anzahl').tap();
    await page.keyboard.type('3');
    await page.getByLabel('Kosten', { exact: true }).fill('1.250,50');
    await button(page, 'Anlage speichern').click();
    await said(page, 'Die Anlage wurde aktualisiert!');
    await back(page);
    await rows(page).getByText("Müller's Lüfter (3)").click();
    expect(await page.getByLabel('Kosten', { exact: true }).inputValue()).toBe('1250,5');
    expect(await button(page, 'Fotos').innerText()).toContain('1');
    await back(page);

    await button(page, "Löschen: Müller's Lüfter").click();
    await agree(page, 'Möchten Sie die Anlage löschen?');
    await said(page, 'keine Anlage vorhanden');
  });

  test('what is on the device is found, and opens as it is', async ({ page, server }) => {
    await openModule(page, 'AnListePage');
    server.fail('*', { kind: 'cutRequest' }, Infinity);
    await find(page, 'AUSSENBELEUCHTUNG');
    await said(page, 'Keine Einträge gefunden');
    await button(page, 'Suche ändern').click();
    await page.getByLabel('Name', { exact: true }).fill('AUßENBEL');
    await button(page, 'Suchen').last().click();
    await rows(page, 'register-search').first().click();
    await page.locator('record-form').getByText('Außenbeleuchtung').first().waitFor();
    await said(page, 'Stand auf dem Gerät, nicht vom Server');
    await button(page, 'Anlage speichern').click();
    await said(page, 'für andere noch nicht gesperrt');
    expect(await page.locator('ion-alert').count()).toBe(0);
    await back(page);
    await find(page, 'Außenbel');
    await said(page, 'Hier geändert, daher in der Liste: 1');
  });
});

describe('with the server', () => {
  const ANLAGE = 'Außenbeleuchtung Haupthaus';

  test('a record opens as it is there, is locked while it is changed, and freed by its upload', async ({
    page,
    server,
  }) => {
    await openModule(page, 'AnListePage');
    await find(page, ANLAGE);
    await rows(page, 'register-search').first().click();
    await said(page, 'Anlage bearbeiten');
    await button(page, 'Termine').click();
    await said(page, 'Überfällige Termine');
    await button(page, 'zurück').last().click();
    await page.getByLabel('Bemerkung').fill('Lampe <getauscht>');
    await button(page, 'Anlage speichern').click();
    await said(page, 'Die Anlage wurde aktualisiert!');
    await addBauteil(page, 'Leuchte');
    await back(page);

    await page.getByText('alle auswählen').click();
    await button(page, 'Hochladen (1)').click();
    await agree(page, 'Möchten Sie die Anlage hochladen?');
    await uploaded(page, '1 Eintrag ist hochgeladen.');
    await said(page, 'keine Anlage vorhanden');
    const stored = server.rows('vrk_anlagen').find(({ name }) => name === ANLAGE)!;
    expect(stored.bemerkung).toBe('Lampe <getauscht>');
    expect(server.rows('vrk_anlagen_teile').at(-1)).toMatchObject({
      bezeichnung: 'Leuchte',
      anlage_id: stored.id,
    });
    const calls = server.calls.map(({ call }) => call);
    expect(calls).toEqual(expect.arrayContaining(['blockMstIds', 'setAppNull']));
  });

  test('a component opens by its code, or only its installation while that waits for its upload', async ({
    page,
    server,
  }) => {
    await openModule(page, 'AnListePage');
    await showCode(page, `${server.rows('vrk_anlagen_teile')[0].barcode}`);
    await button(page, 'Scannen').click();
    await said(page, 'Bauteil bearbeiten');
    await button(page, 'Bauteil speichern').click();
    await said(page, 'Das Bauteil wurde aktualisiert!');
    await back(page);
    await back(page);
    await button(page, 'Scannen').click();
    await said(page, 'Anlage bearbeiten');
    expect(await page.locator('record-form').count()).toBe(1);
  });

  test('what breaks on the way is told, and the next try sends what is left', async ({
    page,
    server,
  }) => {
    await openModule(page, 'AnListePage');
    server.fail('loadAnlageData', { kind: 'emptyReply' });
    await find(page, ANLAGE);
    await rows(page, 'register-search').first().click();
    await agree(page, 'Die App wird die lokale Information zeigen');
    await back(page);

    await addAnlage(page, 'Kessel');
    await addBauteil(page, 'Brenner neu');
    await back(page);
    const upload = async () => {
      await page.getByText('alle auswählen').click();
      await button(page, 'Hochladen (1)').click();
      await agree(page, 'Möchten Sie die Anlage hochladen?');
    };
    const sent = (table: 'vrk_anlagen' | 'vrk_anlagen_teile', name: string) =>
      server.rows(table).filter((row) => Object.values(row).includes(name)).length;
    server.fail('daUpload', { kind: 'slow', ms: 1 });
    server.fail('daUpload', { kind: 'errorBefore' });
    await upload();
    await agree(page, 'Die Einträge sind noch auf dem Gerät.');
    expect([sent('vrk_anlagen', 'Kessel'), sent('vrk_anlagen_teile', 'Brenner neu')]).toEqual([
      1, 0,
    ]);
    expect(await rows(page).allInnerTexts()).toEqual(['Kessel (1)']);

    server.fail('setAppNull', { kind: 'errorBefore' });
    await upload();
    await agree(page, 'Die Anlagen sind für andere noch gesperrt');
    await said(page, 'keine Anlage vorhanden');
    expect([sent('vrk_anlagen', 'Kessel'), sent('vrk_anlagen_teile', 'Brenner neu')]).toEqual([
      1, 1,
    ]);
  });

  test('with weak reception a scanned record opens at once, and becomes what the server has', async ({
    page,
    server,
  }) => {
    await openModule(page, 'AnListePage');
    const [first, second] = server.rows('vrk_anlagen').filter((each) => each.barcode);
    const scan = async ({ barcode }: typeof first) => {
      server.fail('loadAnlageData', { kind: 'slow', ms: 5000 });
      await showCode(page, `${barcode}`);
      await button(page, 'Scannen').click();
      await said(page, 'Stand auf dem Gerät, nicht vom Server');
    };
    const call = await colleague(server);
    const changed = [first, second].map((each) => ({ ...each, online_id: each.id, typ: 'X-9' }));
    await call('daUpload', { anlagen: changed });
    const typ = page.getByLabel('Typ', { exact: true });
    await scan(first);
    expect(await typ.inputValue()).toBe(first.typ);
    await expect.poll(() => typ.inputValue(), { timeout: 8000 }).toBe('X-9');
    await page.getByText('Stand auf dem Gerät').waitFor({ state: 'detached' });
    await back(page);

    await scan(second);
    await call('blockMstIds', { data1: [second.id] }, '&typ=anlagen');
    await page.getByLabel('Bemerkung').fill('Lager laut');
    await said(page, 'Ein anderer Benutzer bearbeitet das gerade.');
    expect(await typ.inputValue()).toBe(second.typ);
    await button(page, 'Anlage speichern').click();
    await agree(page, 'Ihre Änderungen sind gespeichert');
  });

  test('what somebody else changes can be read only', async ({ page, server }) => {
    await openModule(page, 'AnListePage');
    const { id } = server.rows('vrk_anlagen').find(({ name }) => name === ANLAGE)!;
    const call = await colleague(server);
    await call('blockMstIds', { data1: [id] }, '&typ=anlagen');
    await find(page, ANLAGE);
    await rows(page, 'register-search').first().click();
    await said(page, 'Ein anderer Benutzer verwendet die Anlage.');
    expect(await button(page, 'Anlage speichern').count()).toBe(0);
    const parts = page.locator('code-row, place-picker, record-field, spez-liste, anlage-bauteile');
    const open = parts.locator(':is(input, textarea, ion-button):not([disabled])');
    expect(await open.count()).toBe(0);
    await back(page);
    await button(page, 'Anlegen').click();
    await button(page, 'Anlage anlegen').waitFor();
  });
});

test('entries that nobody saved are not dropped unasked', async ({ page }) => {
  await openModule(page, 'AnListePage');
  await button(page, 'Startseite').click();
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByText('Gebäudemanager').click();
  await page.getByText('Anlagen', { exact: true }).first().click();
  await button(page, 'Anlegen').click();
  await page.getByLabel('Name', { exact: true }).fill('Kessel');
  const stay = async () => {
    await said(page, 'Ihre Eingaben sind noch nicht gespeichert.');
    await button(page, 'abbrechen').click();
    await page.locator('ion-alert').waitFor({ state: 'detached' });
    expect(await page.getByLabel('Name', { exact: true }).inputValue()).toBe('Kessel');
  };
  await back(page);
  await stay();
  await goBack(page);
  await stay();
  await button(page, 'Module').last().click();
  await page.locator('ion-modal').getByText('Räume', { exact: true }).first().click();
  await stay();
  await back(page);
  await agree(page, 'Ihre Eingaben');
  await said(page, 'keine Anlage vorhanden');
});
