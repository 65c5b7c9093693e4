import { agree, choose, goBack, uploaded } from './device';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

test('pictures that an upload left behind are counted and sent from the list', async ({
  page,
  server,
}) => {
  await page.goto('/list');
  await page.getByRole('button', { name: 'Six photos' }).click();
  const badge = page.locator('picture-badge ion-button');
  // they are written one after the other
  await badge.getByText('6', { exact: true }).waitFor();
  server.fail('uploaddatei', { kind: 'errorBefore' });
  server.fail('uploaddatei', { kind: 'slow', ms: 500 });
  await badge.click();
  await agree(page, 'Es gibt Bilder');
  await page.getByText(/^Bild 2 von 6/).waitFor();
  await agree(page, 'konnten nicht hochgeladen werden');
  expect(server.photos()).toHaveLength(5);
  expect(await badge.innerText()).toBe('1');

  await badge.click();
  await agree(page, 'Es gibt Bilder');
  await uploaded(page, 'Die Information wurde erfolgreich hochgeladen');
  await badge.waitFor({ state: 'detached' });
  expect(server.photos()).toHaveLength(6);
});

test('a search on the server is changed in the place of its results', async ({ page }) => {
  const button = (name: string) => page.getByRole('button', { name });
  await page.goto('/download');
  await button('Faults').click();
  await button('4000 - ').click();
  await button('Suche ändern').click();
  await goBack(page);
  await button('Herunterladen (1)').waitFor();

  await page.locator('virtual-list').evaluate((list) => list.scrollTo(0, 9000));
  await button('4000 - ').waitFor({ state: 'detached' });
  await button('Suche ändern').click();
  await button('Suchen').click();
  await button('4000 - ').waitFor();

  await button('Suche ändern').click();
  await page.getByLabel('Frist').fill('');
  await button('Suchen').click();
  await agree(page, 'Sie müssen etwas bei');
  await page.getByLabel('Frist').fill('5000');
  await choose(page, /^Bearbeiter/, 'Hat nichts zu tun');
  await button('Suchen').click();
  await agree(page, 'Es wurden keine Störungen gefunden');
  expect(await page.getByLabel('Frist').inputValue()).toBe('1000');
  expect(await button('Herunterladen').count()).toBe(0);

  await choose(page, /^Bearbeiter/, 'Jonas Albrecht');
  await button('Suchen').click();
  // what was ticked before is still there
  await button('Herunterladen (1)').waitFor();
});
