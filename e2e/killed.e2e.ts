import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { beforeEach, inject } from 'vitest';

import { addRows, agree, hide, openModule, uploaded } from './device';
import { expect, onPhone, test as base } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'a browser is killed'));

/** Opens the app in a browser of its own, whose profile outlives it. */
const test = base.extend('start', async ({ server }, { onCleanup }) => {
  const profile = mkdtempSync(join(tmpdir(), 'tarvo-profile-'));
  let device: BrowserContext | undefined;
  onCleanup(async () => {
    await device?.close();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });
  return async (): Promise<Page> => {
    device = await chromium.launchPersistentContext(profile, {
      executablePath: inject('chromium'),
      baseURL: 'http://localhost:4200',
      locale: 'de',
      serviceWorkers: 'block',
      proxy: { server: server.url },
    });
    device.setDefaultTimeout(10_000);
    const page = await device.newPage();
    await page.goto('/');
    return page;
  };
});

/** As the system does it when it needs the memory: nothing is put away before. */
async function kill(page: Page): Promise<void> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const ended = new Promise((resolve) => page.context().once('close', resolve));
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL');
  await ended;
}

const button = (page: Page, name: string) => page.getByRole('button', { name });

test('a new record that the server has, but never said so, is there once after a kill', async ({
  server,
  start,
}) => {
  let page = await start();
  await openModule(page, 'MstStoPage');
  // the browser writes settings later than records
  await page.context().close();

  page = await start();
  await page.goto('/MstStoPage');
  await button(page, 'Spracheingabe').click();
  await page.getByLabel('Beschreibung').fill('Tür klemmt');
  await button(page, 'speichern').click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  await page.getByText('alle auswählen').click();
  await button(page, 'Hochladen (1)').click();
  server.fail('uploadmst', { kind: 'noReply' });
  await agree(page, 'hochladen?');
  const there = () =>
    server.rows('vrk_stoerung').filter(({ beschreibung }) => beschreibung === 'Tür klemmt');
  await expect.poll(() => there().length).toBe(1);
  await kill(page);

  page = await start();
  await page.goto('/MstStoPage');
  await page.getByText('alle auswählen').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  expect(there()).toHaveLength(1);
});

test('the address of an evaluation leads to the one that was open at a kill', async ({
  server,
  start,
}) => {
  let page = await start();
  await openModule(page, 'QcListePage');
  const check = server.rows('vrk_raumbuch_quickcheck').find(({ special }) => special === 1)!;
  await addRows(page, {
    vrk_raumbuch_quickcheck: ['Erster', 'Zweiter'].map((bezeichnung, index) => ({
      ...check,
      id: 1_000_000 + index,
      bezeichnung,
    })),
  });
  await page.reload();
  const open = async (name: string) => {
    await page.getByText(name).click();
    await page.locator('evaluation-frame').getByText(name).waitFor();
  };
  await open('Erster');
  await page.context().close();

  page = await start();
  await page.goto('/QcListePage');
  // what the start has written is on the disk by then, and would take along what comes next
  await page.waitForTimeout(6000);
  await open('Zweiter');
  const address = page.url();
  await kill(page);

  page = await start();
  await page.goto(address);
  await page.locator('evaluation-frame').getByText('Zweiter').waitFor();
});

test('what was typed is there after the browser has stopped a hidden page, and was ended', async ({
  start,
}) => {
  let page = await start();
  await openModule(page, 'MstStoPage');
  await page.context().close();

  page = await start();
  await page.goto('/MstStoPage');
  await button(page, 'Spracheingabe').click();
  await page.getByLabel('Beschreibung').fill('Tür klemmt');
  await hide(page);
  const session = await page.context().newCDPSession(page);
  await session.send('Page.setWebLifecycleState', { state: 'frozen' });
  await kill(page);

  page = await start();
  await page.locator('unfinished-notice').getByText('Tür klemmt').click();
  const text = page.getByRole('textbox', { name: 'Beschreibung' });
  await expect.poll(() => text.inputValue()).toBe('Tür klemmt');
});
