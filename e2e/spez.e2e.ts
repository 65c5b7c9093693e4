import type { Page } from 'playwright-core';

import { expect, test } from './setup';

test.override({ built: 'gallery' });

/** An iPhone gets larger boxes. */
const TEXT = 'input, textarea';

async function openGroups(page: Page): Promise<void> {
  const groups = page.locator('spez-liste summary');
  await groups.first().waitFor();
  for (const group of await groups.all()) await group.click();
}

const field = (page: Page, name: string) =>
  page.locator('.field', { has: page.getByText(name, { exact: true }) }).locator('dynamic-content');

async function read(page: Page, name: string): Promise<string> {
  const box = field(page, name).locator(TEXT);
  return (await box.count()) ? box.inputValue() : field(page, name).innerText();
}

async function choose(page: Page, name: string, choice?: string): Promise<void> {
  await field(page, name).locator('button').first().click();
  if (choice) await page.locator('ion-modal').getByText(choice).click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
}

test('what was entered into the fields is saved with a new installation', async ({ page }) => {
  await page.clock.setFixedTime('2026-05-17T23:30:00+02:00');
  await page.goto('/spez');
  await openGroups(page);
  await field(page, 'Seriennummer').locator(TEXT).fill("O'Neill 7");
  await field(page, 'Leistung in kW').locator(TEXT).fill('55/40');
  await field(page, 'Anschaffungswert').locator(TEXT).fill('1.250,50');
  await field(page, 'Wartungsvertrag').locator('textarea').fill('jährlich\nmit Filter');
  await field(page, 'Prüfpflichtig').locator('ion-toggle').click();
  await choose(page, 'Energieträger', 'Fernwärme');
  await choose(page, 'Ans Leitsystem angeschlossen', 'nein');
  await choose(page, 'Zuständig', 'Krause');
  await choose(page, 'Letzte Wartung');
  await choose(page, 'Nächster Prüftermin');
  // A wrong tap in between takes nothing away.
  await page.getByRole('button', { name: 'None' }).click();
  await page.locator('spez-liste h2').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'All kinds' }).click();
  await page.locator('spez-liste h2').waitFor();
  await page.getByRole('button', { name: 'Save' }).click();

  await page.getByText('Installation 1000000').waitFor();

  await openGroups(page);
  const shown = {
    Seriennummer: "O'Neill 7",
    'Leistung in kW': '55/40',
    Anschaffungswert: '1.250,50',
    Wartungsvertrag: 'jährlich\nmit Filter',
    Energieträger: 'Fernwärme',
    'Ans Leitsystem angeschlossen': 'nein',
    Zuständig: 'Krause, Petra',
    'Letzte Wartung': '17.05.2026',
    'Nächster Prüftermin': '17.05.2026 23:30',
    'Hinweise zur Ersatzteilbeschaffung': '',
  };
  for (const [name, value] of Object.entries(shown)) expect(await read(page, name)).toBe(value);
  expect(await field(page, 'Prüfpflichtig').getByRole('switch').isChecked()).toBe(true);
});

test('an iPhone gets boxes whose keyboard has every sign; a preview leaves dates open', async ({
  page,
}) => {
  await page.goto('/spez');
  await openGroups(page);
  await page.getByText('iOS', { exact: true }).click();
  const typed = { Kurzzeichen: 'A\nB', 'Leistung in kW': '55', Anschaffungswert: '1,50' };
  for (const [name, value] of Object.entries(typed)) {
    const box = field(page, name).locator('textarea');
    await box.pressSequentially(value);
    await box.press('Enter');
    expect(await box.inputValue()).toBe(name === 'Kurzzeichen' ? 'A\nB\n' : value);
  }
  await page.getByText('Preview', { exact: true }).click();
  for (const name of ['Kurzzeichen', 'Leistung in kW', 'Anschaffungswert'])
    await expect.poll(() => field(page, name).locator('textarea').isDisabled()).toBe(true);
  expect(await field(page, 'Energieträger').getByRole('button').isDisabled()).toBe(true);
  await choose(page, 'Letzte Wartung');
});
