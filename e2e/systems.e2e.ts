import { beforeEach } from 'vitest';

import { expect, onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'a server shows the page'));

test('an old browser says that it must be updated, and starts nothing', async ({
  browser,
  server,
}) => {
  const versions = {
    'Version/4.0 Chrome/118.0.0.0 Mobile': true,
    'Version/4.0 Chrome/119.0.0.0': false,
  };
  for (const [userAgent, old] of Object.entries(versions)) {
    const page = await browser.newPage({ userAgent });
    await page.goto(server.url, { waitUntil: 'commit' });
    await page.getByText(old ? 'The browser of this device is too old' : 'Startseite').waitFor();
    expect(await page.locator('app-root').count()).toBe(old ? 0 : 1);
    await page.close();
  }
});

test('a page that gets no app says so', async ({ browser, server }) => {
  const page = await browser.newPage();
  await page.route(/main-.*\.js$/, (route) => route.fulfill({ status: 502 }));
  await page.goto(server.url);
  await page.getByText('The app cannot start').waitFor();
  await page.close();
});
