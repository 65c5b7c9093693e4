import type { Page } from 'playwright-core';

import { agree, choose } from './device';
import { openQuickCheck } from './quick-check';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const rate = (page: Page, nr: number, level: string) =>
  question(page, nr).getByRole('checkbox', { name: level }).click();
const line = (page: Page, name: string) =>
  page.locator('tree-menu .row').filter({ hasText: name }).locator('.marker');

const scrolled = async (content: Element) =>
  (await (content as HTMLIonContentElement).getScrollElement()).scrollTop;

test('rooms are rated one after the other, and nothing that was entered gets lost on the way', async ({
  page,
  server,
}) => {
  await openQuickCheck(page, server);
  // nothing was evaluated yet, so the menu is open
  await button(page, /^Hauptgebäude/).click();
  await button(page, /^0.01/).click();
  await rate(page, 0, '2');
  await page.locator('.element .yc').waitFor();
  await page.getByLabel('Bemerkung eintragen').fill("Tür 'Nord' klemmt");

  await question(page, 1).getByRole('button', { name: 'Bemerkung' }).click();
  await page.locator('ion-alert input').fill('Ecken');
  await agree(page, 'Bemerkung bearbeiten');
  await question(page, 1).locator('.bm.done').waitFor();
  await question(page, 1).getByRole('button', { name: 'Frage ausblenden' }).click();
  await agree(page, 'Das löscht auch, was zu dieser Frage eingetragen ist: Bemerkung.');
  await question(page, 1).getByRole('button', { name: 'Frage wieder einblenden' }).waitFor();

  await button(page, 'Räume').click();
  await line(page, '0.01').and(page.locator('.yc')).waitFor();
  await button(page, /^0.02/).click();
  await page.getByRole('heading', { name: /^0.02/ }).waitFor();
  await button(page, 'Maßnahmen').first().click();
  await button(page, 'Anlegen').waitFor();
  await button(page, 'zurück').last().click();
  await page.getByRole('heading', { name: /^0.02/ }).waitFor();

  // the last one is shown again after a restart
  await page.reload();
  await page.getByRole('heading', { name: /^0.02/ }).waitFor();
  await button(page, 'Räume').click();
  await button(page, /^0.01/).click();
  await page.getByRole('heading', { name: /^0.01/ }).waitFor();
  expect(await page.getByLabel('Bemerkung eintragen').inputValue()).toBe("Tür 'Nord' klemmt");
  expect(await question(page, 0).getByRole('checkbox', { checked: true }).count()).toBe(1);
  await question(page, 1).getByRole('button', { name: 'Frage wieder einblenden' }).waitFor();
});

test('a number that was typed last is stored on the way back', async ({ page, server }) => {
  await openQuickCheck(page, server, { fehler: 1 });
  await button(page, /^Hauptgebäude/).click();
  await button(page, /^0.01/).click();
  await question(page, 0).getByRole('textbox').fill('3');
  await button(page, 'zurück').click();
  await page.locator('evaluation-frame').waitFor({ state: 'detached' });
  await page.goto('/QcListePage/QcMenuSbewertungPage');
  await expect.poll(() => question(page, 0).getByRole('textbox').inputValue()).toBe('3');
});

test('rooms join a check, are asked about several categories, and lose one', async ({
  page,
  server,
}) => {
  await openQuickCheck(page, server, { special: 0 });
  await button(page, 'Raum auswählen').click();
  await choose(page, /^Gebäude/, 'Mensa');
  await button(page, /^Raum/).last().click();
  await page.locator('such-liste button').first().click();
  await button(page, 'auswählen').last().click();
  await page.getByRole('heading', { name: /^0.01/ }).waitFor();
  const categories = page.locator('cat-box');
  const name = await categories.nth(2).locator('strong').innerText();
  await rate(page, 0, '2');
  await categories.nth(2).locator('.yc').waitFor();
  await categories.nth(2).getByRole('button').last().click();
  await expect.poll(() => categories.nth(2).locator('strong').innerText()).not.toBe(name);
  await question(page, 0).getByRole('checkbox', { checked: true }).waitFor({ state: 'detached' });
  await question(page, 2).scrollIntoViewIfNeeded();
  await categories.nth(2).getByRole('button').first().click();
  await question(page, 0).getByRole('checkbox', { checked: true }).waitFor();
  await expect.poll(() => page.locator('evaluation-frame ion-content').evaluate(scrolled)).toBe(0);
  await page.locator('qc-bar').getByRole('button', { name: 'Ausblenden' }).click();
  await agree(page, 'Kategorie ausblenden');
  await expect.poll(() => categories.nth(2).locator('strong').innerText()).not.toBe(name);

  await button(page, 'Räume').click();
  await button(page, 'Raum erstellen: Turnhalle').click();
  await page.getByLabel('Name').fill('Geräteraum 2');
  await button(page, /^Kategorie/)
    .last()
    .click();
  await page.locator('such-liste').getByText('Lager', { exact: true }).click();
  await button(page, 'übernehmen').last().click();
  await page.getByRole('heading', { name: 'Geräteraum 2' }).waitFor();
  await rate(page, 0, '1');
  await page.locator('.element .yc').waitFor();
});
