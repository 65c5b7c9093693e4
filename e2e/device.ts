import type { Locator, Page } from 'playwright-core';

import { serveInApp, servePage } from '../scripts/bench/page.ts';
import type { NewRow, TableName } from '../src/app/services/db/schema';
import { choose } from './choose.ts';
import { givePictures } from './hardware';
import { KEYBOARD, phoneOf } from './phone/phone';

export { choose };

/** Opens the settings and sends the sign-in form, as the ordinary user. */
export async function signIn(page: Page, password = 'werkstatt'): Promise<void> {
  await page.getByRole('tab', { name: /Einstellungen|Settings/ }).click();
  await page.getByLabel('Server URL').fill('http://localhost:4200');
  await page.getByLabel(/^(Benutzer|User)$/).fill('krause');
  await page.getByLabel(/^(Passwort|Password)$/).fill(password);
  await page.getByRole('button', { name: /übernehmen|continue/ }).click();
}

/** Signs in on a new device, which holds the account then. */
export async function signedIn(page: Page): Promise<void> {
  await signIn(page);
  await page.getByRole('button', { name: "los geht's!" }).click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
}

/** Opens a module on a new device that holds the account. */
export async function openModule(page: Page, route: string): Promise<void> {
  await signedIn(page);
  await page.goto(`/${route}`);
}

/** Closes the alert that says this by its last button. */
export async function agree(page: Page, text: string | RegExp): Promise<void> {
  const alert = page.locator('ion-alert', { hasText: text });
  await alert.getByRole('button').last().click();
  await alert.waitFor({ state: 'detached' });
}

/** Waits until the bottom bar says that all of it has gone up. A form that closes says it too. */
export async function uploaded(page: Page, text: string | RegExp): Promise<void> {
  await page.getByRole('status').filter({ hasText: text }).first().waitFor();
}

/** One step back: with the browser's button, Android's key, or on an iPhone what the page offers. */
export async function goBack(page: Page): Promise<void> {
  // none is heard while the app has to be waited for
  await page.locator('app-wait-overlay .backdrop:disabled').waitFor({ state: 'detached' });
  const phone = phoneOf(page);
  if (!phone) await page.goBack();
  else if (phone.kind === 'android') await phone.goBack(page);
  else await page.getByRole('button', { name: 'zurück', exact: true }).last().click();
}

/** The keyboard comes, as for a field that was tapped. */
export async function openKeyboard(page: Page, keyboard = KEYBOARD): Promise<void> {
  const phone = phoneOf(page);
  if (phone) return phone.openKeyboard(page, keyboard);
  const { width, height } = page.viewportSize()!;
  return page.setViewportSize({ width, height: height - keyboard });
}

/** Another app comes in front. */
export async function hide(page: Page): Promise<void> {
  const phone = phoneOf(page);
  if (phone) phone.hideApp();
  else
    await page.evaluate(() => {
      Object.defineProperty(document, 'hidden', { value: true });
      document.dispatchEvent(new Event('visibilitychange'));
    });
}

/** The same, and the system ends this one soon after. */
export async function endHidden(page: Page): Promise<void> {
  await hide(page);
  await page.waitForTimeout(500);
  await page.goto('/');
}

/** An entry of the app's settings, as the device keeps it. */
export async function stored(page: Page, key: string): Promise<string | null> {
  const phone = phoneOf(page);
  if (phone) return phone.entries.get(key) ?? null;
  return page.evaluate((key) => localStorage.getItem(key), `CapacitorStorage.${key}`);
}

/** The app finds it at its next start. */
export async function store(page: Page, key: string, value: string): Promise<void> {
  const phone = phoneOf(page);
  if (phone) phone.entries.set(key, value);
  else
    await page.evaluate(([key, value]) => localStorage.setItem(key, value), [
      `CapacitorStorage.${key}`,
      value,
    ] as const);
}

/** Takes a photo of the record in the form, or of one of several things on the page. */
export async function photograph(page: Page, of: Page | Locator = page): Promise<void> {
  await takePhoto(page, of);
  const camera = page.locator('app-camera');
  await camera.getByRole('button', { name: 'zurück' }).click();
  await camera.waitFor({ state: 'detached' });
}

/** The same, but the dialog stays open. */
export async function takePhoto(page: Page, of: Page | Locator): Promise<void> {
  await of.getByRole('button', { name: 'Fotos' }).click();
  const picture = await page.screenshot({ type: 'jpeg' });
  await givePictures(page.getByRole('button', { name: 'Foto aufnehmen' }), picture);
  await page.locator('app-camera photo-tile img').waitFor();
}

/** Takes over an activity of the object on a new device. */
export async function downloadActivity(page: Page, objekt: string, name: string): Promise<void> {
  const button = (label: string) => page.getByRole('button', { name: label });
  await openModule(page, 'AktListePage');
  await button('Herunterladen').click();
  await choose(page, /^Objekt:/, objekt);
  await button('Suchen').click();
  await page.getByRole('checkbox', { name }).click();
  await button('Herunterladen (1)').click();
  await page.locator('download-card').waitFor({ state: 'detached' });
}

type Rows = { [T in TableName]?: Partial<NewRow<T>>[] };

const PAGE = `
  import { provideZonelessChangeDetection } from '@angular/core';
  import { createApplication } from '@angular/platform-browser';
  import { provideTranslateService } from '@ngx-translate/core';
  import { Files } from './src/app/platform/files';
  import { DbService } from './src/app/services/db/db.service';
  import { insert } from './src/testing/rows';

  const providers = [provideZonelessChangeDetection(), provideTranslateService()];
  const { injector } = await createApplication({ providers });
  const files = injector.get(Files);
  globalThis.query = (sql) => injector.get(DbService).query({ sql, parameters: [] });
  globalThis.add = async (rows) => {
    for (const [table, records] of Object.entries(rows))
      await insert(injector.get(DbService), table, ...records);
    for (const { pfad, fname } of rows.bilder_protokoll ?? []) {
      const folders = pfad.split('/');
      for (const i of folders.keys()) await files.createFolder(folders.slice(0, i + 1).join('/'));
      await files.write(pfad + '/' + fname, fname);
    }
  };
`;

/**
 * Puts rows on the device as modules leave them that have no page yet, queued photos with their
 * files. The app starts anew afterwards.
 */
export function addRows(page: Page, rows: Rows): Promise<void> {
  return besideApp(page, 'add', rows);
}

/** Changes the database of the device, as a broken one would be. The app starts anew afterwards. */
export function runSql(page: Page, sql: string): Promise<void> {
  return besideApp(page, 'query', sql);
}

async function besideApp(page: Page, name: 'add' | 'query', given: Rows | string): Promise<void> {
  const served = await servePage(PAGE);
  const app = page.url();
  const takeAway = await serveInApp(page.context(), served, 'add-rows');
  await page.goto('/add-rows');
  await page.waitForFunction('globalThis.add');
  await page.evaluate(
    ([name, given]) =>
      (globalThis as never as Record<string, (given: unknown) => unknown>)[name]!(given),
    [name, given] as const,
  );
  await takeAway();
  served.close();
  await page.goto(app);
}
