import { expect, test } from './setup';

test.override({ built: 'gallery' });

test('pictures that an upload left behind are counted and sent from the list', async ({
  page,
  server,
}) => {
  await page.goto('/list');
  await page.getByRole('button', { name: 'Six photos' }).click();
  const badge = page.locator('picture-badge ion-button');
  const agree = async () => {
    await page.getByText('OK', { exact: true }).click();
    await page.locator('ion-alert').waitFor({ state: 'detached' });
  };
  const send = async () => {
    await badge.click();
    await agree();
  };
  await page.getByText('Signed in').waitFor();
  server.fail('uploaddatei', { kind: 'errorBefore' });
  server.fail('uploaddatei', { kind: 'slow', ms: 500 });
  await send();
  await page.getByText(/^Bild 2 von 6/).waitFor();
  await page.getByText(/konnten nicht hochgeladen werden/).waitFor();
  await agree();
  expect(server.photos()).toHaveLength(5);
  expect(await badge.innerText()).toBe('1');

  await send();
  await page.getByText('All sent').waitFor();
  expect(server.photos()).toHaveLength(6);
  await badge.waitFor({ state: 'detached' });
});
