import { createHash } from 'node:crypto';
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { beforeEach, inject } from 'vitest';

import { startServer } from '../server/server.ts';
import { agree, choose, signedIn } from './device';
import { showCode } from './hardware';
import { expect, onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'a phone has the app on it'));

test.override({ keepsApp: true });

/** Ends when the browser has all files of the app. */
async function kept(page: Page): Promise<void> {
  const missing = () =>
    page.evaluate(async () => {
      const { hashTable } = await (await fetch('/ngsw.json')).json();
      const files = await Promise.all(Object.keys(hashTable).map((file) => caches.match(file)));
      return files.filter((file) => !file).length;
    });
  await expect.poll(missing, { timeout: 20_000 }).toBe(0);
}

test('a browser records and scans without a network, also after a reload', async ({ page }) => {
  const button = (name: string) => page.getByRole('button', { name }).last();
  await signedIn(page);
  await kept(page);
  await page.context().setOffline(true);
  await page.reload();
  await page.getByLabel('Server URL').waitFor();

  await page.goto('/RListePage');
  await button('Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /Gebäude auswählen/, 'Haupthaus');
  await choose(page, /Etage auswählen/, 'Erdgeschoss');
  await choose(page, /keine Auswahl/, 'VF Verkehrsflächen');
  await choose(page, /keine Auswahl/, 'Flur');
  await page.getByLabel('Raumname').fill('Kellerflur');
  await showCode(page, 'K-1');
  await button('Code scannen').click();
  await agree(page, 'Barcode ersetzen');
  await button('Raum anlegen').click();
  await page.getByText('Der Raum wurde angelegt!').waitFor();
  await button('zurück').click();
  await button('Scannen').click();
  await page.getByText('Raum bearbeiten').waitFor();
  expect(await page.getByLabel('Raumname').inputValue()).toBe('Kellerflur');

  // back at the network an upload tells how far it is, or it would be given up
  await page.context().setOffline(false);
  const sent = page.evaluate(
    () =>
      new Promise((resolve) => {
        const request = new XMLHttpRequest();
        request.upload.onprogress = ({ loaded }) => resolve(loaded);
        request.onloadend = () => resolve('no progress');
        request.open('POST', '/login/index.php');
        request.send('photo');
      }),
  );
  expect(await sent).toBe(5);
});

/** The server has a copy of the app, which the test changes. */
const it = test
  .extend('folder', ({}, { onCleanup }) => {
    const folder = mkdtempSync(join(tmpdir(), 'tarvo-app-'));
    onCleanup(() => rmSync(folder, { recursive: true }));
    cpSync(inject('app'), folder, { recursive: true });
    return folder;
  })
  .extend('server', async ({ folder }, { onCleanup }) => {
    const server = await startServer({ app: folder, scale: 1 });
    onCleanup(() => server.close());
    return server;
  });

/** Puts a version with this title on the server, and lets the browser look for it. */
async function publish(page: Page, folder: string, title: string, whole = true): Promise<void> {
  const [index, list] = [join(folder, 'index.html'), join(folder, 'ngsw.json')];
  const html = readFileSync(index, 'utf8').replace(/<title>.*?</, `<title>${title}<`);
  writeFileSync(index, html);
  const manifest = JSON.parse(readFileSync(list, 'utf8'));
  manifest.hashTable['/index.html'] = createHash('sha1')
    .update(whole ? html : '')
    .digest('hex');
  writeFileSync(list, JSON.stringify(manifest));
  await checkForUpdate(page);
}

async function checkForUpdate(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { serviceWorker } = navigator;
    const done = new Promise<void>((resolve) => {
      serviceWorker.onmessage = ({ data }) => data.type === 'OPERATION_COMPLETED' && resolve();
    });
    serviceWorker.controller?.postMessage({ action: 'CHECK_FOR_UPDATES', nonce: 1 });
    await done;
  });
}

it('an update takes over at a start; where it breaks off or nothing fits in, the app starts', async ({
  page,
  folder,
}) => {
  const home = page.getByRole('tab', { name: 'Startseite' });
  await kept(page);
  await publish(page, folder, 'Half', false);
  await page.context().setOffline(true);
  await page.reload();
  await home.waitFor();
  expect(await page.title()).toBe('Tarvo');

  await page.context().setOffline(false);
  await publish(page, folder, 'Next');
  expect(await page.title()).toBe('Tarvo');
  await page.reload();
  await home.waitFor();
  expect(await page.title()).toBe('Next');

  const tab = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await tab.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  await page.reload();
  await home.waitFor();
  expect(await page.title()).toBe('Next');
});

it('stays on the device though a gateway finds nothing for a while', async ({ page, folder }) => {
  await kept(page);
  for (const file of readdirSync(folder)) rmSync(join(folder, file), { recursive: true });
  await page.reload();
  await checkForUpdate(page);
  await page.context().setOffline(true);
  await page.reload();
  await page.getByRole('tab', { name: 'Startseite' }).waitFor();
});
