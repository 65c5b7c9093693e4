import { MODULE_GROUPS } from '../src/app/services/modules/catalogue.ts';
import { goBack, store } from './device';
import { expect, onPhone, test } from './setup';

test('the first start says what to do, in the language that was chosen last', async ({ page }) => {
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
  expect(await page.locator('ion-tab-button').allInnerTexts()).toEqual([
    'Startseite',
    'Einstellungen',
  ]);
  await store(page, 'LANG', 'en');
  await page.reload();
  await page.getByText('Please enter your user data in the settings.').waitFor();
});

test('a device whose language has no texts starts all the same', async ({ page }) => {
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'languages', { value: ['fr-FR', 'fr'] }),
  );
  await page.reload();
  await page.getByText('Startseite').waitFor();
});

test('every way in leads to its page', async ({ page }) => {
  for (const [path, shown] of [
    ['/', '/tabs/home'],
    ['/home', '/tabs/home'],
    ['/tabs', '/tabs/home'],
    ['/notifications', '/tabs/notifications'],
    ['/nowhere', '/tabs/home'],
  ]) {
    await page.goto(path);
    await page.waitForURL(shown);
  }
  for (const { link } of MODULE_GROUPS.flatMap(({ module }) => module)) {
    await page.goto(`/${link}`);
    await page.locator('ion-title').waitFor();
    expect(new URL(page.url()).pathname).toBe(`/${link}`);
  }
  await page.getByRole('button', { name: 'Startseite' }).click();
  await page.waitForURL('/tabs/home');
});

test.skipIf(onPhone)(
  'a second window says that the app is open, and goes on by itself',
  async ({ page }) => {
    await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
    const second = await page.context().newPage();
    await second.goto('/');
    const notice = second.getByText('schon in einem anderen Tab');
    await notice.waitFor();
    await page.close();
    await notice.waitFor({ state: 'detached' });
    await second.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
  },
);

test('a keyboard gets everywhere, and the way back closes a dialog alone', async ({ page }) => {
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
  const focused = page.locator('ion-tab-button:focus-within');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  expect(await focused.innerText()).toBe('Einstellungen');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Verbindung austauschen' }).click();
  await page.locator('ion-modal.show-modal').waitFor();
  await goBack(page);
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  expect(new URL(page.url()).pathname).toBe('/tabs/account');
});

test('a page opens without a network, although nobody opened it before', async ({ page }) => {
  let files = 0;
  page.on('requestfinished', () => files++);
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
  // they come one after the other
  for (let before = -1; before < files; await page.waitForTimeout(2000)) before = files;
  await page.context().setOffline(true);
  await page.getByRole('tab', { name: 'Einstellungen' }).click();
  await page.getByLabel('Server URL').waitFor();
});

test('an error that nobody handles is told', async ({ page }) => {
  await page.getByText('tragen Sie Ihre Benutzerdaten in den Einstellungen ein.').waitFor();
  await page.evaluate(() => void Promise.reject(new Error('broken <b>part</b>')));
  await page.getByText('broken <b>part</b>').waitFor();
});
