import type { Page } from 'playwright-core';

import { showCode, standInPrinter } from './hardware';
import { expect, onPhone, test } from './setup';

test.override({ built: 'gallery' });

const result = (page: Page) => page.locator('output');

test('the camera reads a label, and the form shows its code', async ({ page }) => {
  await page.goto('/codes');
  await showCode(page, 'Süd & #12');
  await page.getByRole('button', { name: 'Code scannen' }).first().click();
  await page.locator('code-row').first().getByText('Süd & #12').waitFor();
  await page.locator('app-scan').waitFor({ state: 'detached' });
});

// a phone has a scanner of its own
test.skipIf(onPhone)('a code is typed where no camera reads it', async ({ page }) => {
  await page.goto('/codes');
  await page.getByText('Scan', { exact: true }).click();
  await page.getByText('Die Kamera lässt sich nicht öffnen').waitFor();
  await page.getByLabel('Code eingeben').fill(' A-17 ');
  await page.keyboard.press('Enter');
  await result(page).getByText('A-17').waitFor();

  await showCode(page);
  await page.getByText('Scan', { exact: true }).click();
  await page.locator('video').waitFor();
  await page.getByRole('button', { name: 'zurück' }).click();
  await result(page).getByText('nothing').waitFor();
});

test('a label goes to the printer piece by piece', async ({ page }) => {
  await page.goto('/codes');
  const printer = await standInPrinter(page, 'ZQ-320');
  await page.getByRole('button', { name: 'Etikett drucken' }).click();
  await page.getByText('Anzahl Etiketten (3) drucken').click();
  await result(page).getByText('printed').waitFor();
  expect(await printer.received()).toEqual([
    '^XA^PQ3,1,5,Y',
    '^FD71780912345^FS',
    '^FDLüftung Halle 3^FS^XZ',
  ]);
});
