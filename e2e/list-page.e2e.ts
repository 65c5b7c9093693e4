import { expect, test } from './setup';

test.override({ built: 'gallery' });

test('pictures that an upload left behind are counted and sent from the list', async ({
  page,
  server,
}) => {
  await page.goto('/list');
  await page.getByRole('button', { name: 'Six photos' }).click();
  const badge = page.locator('picture-badge ion-button');
  const send = async () => {
    await badge.click();
    await page.getByText('OK', { exact: true }).click();
  };
  await page.getByText('Signed in').waitFor();
  server.fail('uploaddatei', { kind: 'errorBefore' });
  await send();
  await page.getByText(/^Bild 3 von 6/).waitFor();
  await page.getByText(/konnten nicht hochgeladen werden/).waitFor();
  await page.getByText('OK', { exact: true }).click();
  expect(server.photos()).toHaveLength(5);
  expect(await badge.innerText()).toBe('1');

  await send();
  await page.getByText('All sent').waitFor();
  expect(server.photos()).toHaveLength(6);
  await badge.waitFor({ state: 'detached' });
});
