import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { type BrowserContext, type Page, chromium } from 'playwright-core';
import { beforeEach, inject } from 'vitest';

import type { TrialServer } from '../server/server.ts';
import { agree, openModule, photograph, signedIn, uploaded } from './device';
import { showCode } from './hardware';
import { expect, onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'a browser may clear or refuse its storage'));

test('with a full storage the app starts, and an upload makes room', async ({ page, server }) => {
  await openModule(page, 'RListePage');
  const room = server.rows('vrk_raumbuch').find((each) => each.geschoss && each.barcode)!;
  await page.getByRole('button', { name: 'Scannen' }).click();
  await page.getByLabel('Code eingeben').fill(room.barcode!);
  await page.getByRole('button', { name: 'übernehmen' }).click();
  const locked = page.waitForResponse((answer) => answer.url().includes('blockMstIds'));
  await page.getByRole('button', { name: 'Raum speichern' }).click();
  await page.getByText('Der Raum wurde aktualisiert!').waitFor();
  // it is locked beside that, which the device must have noted before nothing can be written any more
  await (await locked).finished();
  await page.waitForTimeout(300);

  const session = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  await page.reload();
  await page.getByText('alle auswählen').click();
  await page.getByRole('button', { name: 'Hochladen (1)' }).click();
  await agree(page, 'hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
});

test('lost data are told, and a new download is a password away', async ({ page }) => {
  await signedIn(page);
  // an ordinary browser keeps them, so nothing warns of it
  expect(await page.locator('.warning').count()).toBe(0);
  await page.goto('about:blank');
  const session = await page.context().newCDPSession(page);
  await session.send('Storage.clearDataForOrigin', {
    origin: 'http://localhost:4200',
    // what a browser clears away when the disk gets full
    storageTypes: 'file_systems,indexeddb',
  });

  const told = page.getByText('Was noch nicht hochgeladen war, ist verloren.');
  await page.goto('/');
  await told.waitFor();
  await page.reload();
  await told.waitFor();
  await page.getByRole('button', { name: 'Datenbank herunterladen' }).click();
  await page.getByLabel('Passwort', { exact: true }).fill('werkstatt');
  await page.getByRole('button', { name: 'übernehmen' }).click();
  await page.getByRole('button', { name: "los geht's!" }).click();
  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByText('Gebäudemanager').waitFor();

  // whoever signs out misses nothing
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByLabel('abmelden').click();
  await page.locator('ion-alert').getByText('abmelden', { exact: true }).click();
  await page.getByText('App Version:').waitFor({ state: 'detached' });
  await page.goto('/');
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
});

/** A tab as Safari has it in a private window; while a storage fails, its folder is refused just so. */
async function withoutFolder(
  context: BrowserContext,
  server: TrialServer,
  keepsFiles = false,
): Promise<Page> {
  const page = await context.newPage();
  const refuse = `
    const refuse = () => { throw new DOMException('transient reason', 'UnknownError'); };
    StorageManager.prototype.getDirectory = async () => refuse();`;
  await page.route(/\/worker-[^/]+\.js$/, async (route) => {
    const { pathname } = new URL(route.request().url());
    const worker = await fetch(server.url + pathname);
    await route.fulfill({
      contentType: 'text/javascript',
      body: refuse + (await worker.text()),
    });
  });
  const refuseFiles = `
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (value, ...key) {
      return value instanceof Blob ? refuse() : put.call(this, value, ...key);
    };`;
  await page.addInitScript(`{${refuse}${keepsFiles ? '' : refuseFiles}}`);
  await page.goto('/');
  return page;
}

test('a private window of Safari keeps all in memory, photos too, and says so', async ({
  context,
  server,
}) => {
  const page = await withoutFolder(context, server);
  await page.getByText('gehen Ihre Eingaben verloren').waitFor();
  await signedIn(page);
  await page.getByRole('tab', { name: 'Startseite' }).click();
  await page.getByText('Störungsmanager').click();
  await page.getByRole('button', { name: 'Störungen' }).click();
  await page.getByRole('button', { name: 'Spracheingabe' }).click();
  await page.getByLabel('Beschreibung').fill('Licht flackert');
  await page.getByRole('button', { name: 'speichern' }).click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  await page.locator('list-card').getByText('Licht flackert').click();
  await photograph(page);
  await page.getByRole('button', { name: 'Hochladen' }).last().click();
  await expect.poll(() => server.photos()).toHaveLength(1);

  await page.goto('/');
  await page.getByText('Was noch nicht hochgeladen war, ist verloren.').waitFor();
});

test('in memory one tab waits for the other, and finds none of its photos', async ({
  context,
  server,
}) => {
  const room = server.rows('vrk_raumbuch').find((each) => each.geschoss && each.barcode)!;
  const openRoom = async (tab: Page) => {
    await signedIn(tab);
    await tab.getByRole('tab', { name: 'Startseite' }).click();
    await tab.getByText('Gebäudemanager').click();
    await tab.getByText('Räume').first().click();
    await tab.getByRole('button', { name: 'Scannen' }).click();
    await tab.getByLabel('Code eingeben').fill(room.barcode!);
    await tab.getByRole('button', { name: 'übernehmen' }).click();
  };
  const first = await withoutFolder(context, server);
  await openRoom(first);
  await photograph(first);
  const second = await withoutFolder(context, server);
  await second.getByText('schon in einem anderen').waitFor();
  await first.close();
  await second.getByText('Was noch nicht hochgeladen war, ist verloren.').waitFor();
  await openRoom(second);
  await second.getByRole('button', { name: 'Fotos' }).click();
  await second.getByText('Auf diesem Gerät ist dazu kein Foto.').waitFor();
});

test('a storage that fails never passes for an empty one', async ({ page, context, server }) => {
  const failed = async (keepsFiles?: boolean) => {
    const tab = await withoutFolder(context, server, keepsFiles);
    await tab.getByText('Die Datenbank lässt sich nicht öffnen.').waitFor();
    await tab.getByRole('button', { name: 'neu laden' }).waitFor();
    await tab.close();
  };
  // no page of the app, which the others would wait for
  const leave = () => page.goto('/ngsw.json');
  await leave();
  // no private window, though nobody has signed in yet
  await failed(true);
  // a private window, but only until there are files
  const early = await withoutFolder(context, server);
  await early.getByText('gehen Ihre Eingaben verloren').waitFor();
  await early.close();
  await page.goto('/');
  await signedIn(page);
  await leave();
  await failed();
  // so it looks in Safari when the storage is full
  const settings = await page.evaluate(() => {
    const entries = { ...localStorage };
    localStorage.clear();
    return entries;
  });
  await failed();
  await page.evaluate((entries) => Object.assign(localStorage, entries), settings);
  await page.goto('/');
  await page.getByText('Gebäudemanager').waitFor();
});

test('where cookies are blocked it says what to do', async ({ server }) => {
  const profile = mkdtempSync(join(tmpdir(), 'tarvo-profile-'));
  mkdirSync(join(profile, 'Default'));
  const settings = { profile: { default_content_setting_values: { cookies: 2 } } };
  writeFileSync(join(profile, 'Default/Preferences'), JSON.stringify(settings));
  const executablePath = inject('chromium');
  const device = await chromium.launchPersistentContext(profile, { executablePath });
  try {
    const page = await device.newPage();
    await page.goto(server.url);
    await page.getByText('Erlauben Sie in den Einstellungen des Browsers Cookies').waitFor();
    expect(await page.locator('ion-alert').count()).toBe(0);
  } finally {
    await device.close();
    rmSync(profile, { recursive: true });
  }
});

test('cut off from what is stored, as Safari may leave a hidden page, it starts anew with what was typed', async ({
  page,
  server,
}) => {
  await openModule(page, 'AnListePage');
  await showCode(page, server.rows('vrk_anlagen').find(({ barcode }) => barcode)!.barcode!);
  await page.getByRole('button', { name: 'Scannen' }).click();
  await page.getByLabel('Hersteller').fill('Nordluft');
  // entries are kept at the next pause
  await page.waitForTimeout(1500);
  const session = await page.context().newCDPSession(page);
  const close = () =>
    session.send('Storage.clearDataForOrigin', {
      origin: 'http://localhost:4200',
      storageTypes: 'indexeddb',
    });
  await page.evaluate(() => {
    IDBFactory.prototype.open = () => {
      throw new DOMException('Connection to Indexed Database server lost.', 'UnknownError');
    };
  });
  await close();
  await agree(page, 'Noch nicht gespeichert');
  await expect.poll(() => page.getByLabel('Hersteller').inputValue()).toBe('Nordluft');

  // others close it when a photo doesn't fit in, which must be told
  await close();
  await page.waitForTimeout(1000);
  expect(await page.getByLabel('Hersteller').inputValue()).toBe('Nordluft');
});

test('an app that is loaded anew while the camera is open says that a photo may be missing', async ({
  page,
  server,
}) => {
  await openModule(page, 'RListePage');
  await showCode(page, server.rows('vrk_raumbuch').find((each) => each.barcode)!.barcode!);
  await page.getByRole('button', { name: 'Scannen' }).click();
  await photograph(page);
  await page.getByRole('button', { name: 'Fotos' }).click();
  const camera = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Foto aufnehmen' }).click();
  await camera;
  await page.reload();
  await agree(page, 'während die Kamera offen war');
  await page.reload();
  await page.getByText('alle auswählen').waitFor();
  await page.waitForTimeout(500);
  expect(await page.locator('ion-alert').count()).toBe(0);
});
