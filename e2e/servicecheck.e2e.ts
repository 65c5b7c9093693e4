import type { Page } from 'playwright-core';

import { agree, photograph } from './device';
import { openServiceCheck } from './service-check';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const level = (page: Page, nr: number, name: string) =>
  question(page, nr).getByRole('checkbox', { name });
const chosen = (page: Page) => page.locator('fragen-box').getByRole('checkbox', { checked: true });
const category = (page: Page, name: string) =>
  page.locator('cat-box').nth(2).getByText(name, { exact: true });

test('a category is asked twice, and what was entered for the copy goes with that alone', async ({
  page,
  server,
}) => {
  await openServiceCheck(page, server, 'Unterhaltsreinigung Rathaus', 'QsMenuBewertungPage');
  await category(page, 'Personal').waitFor();
  const answered = await chosen(page).count();
  expect(answered).toBeGreaterThan(1);

  await button(page, 'Duplizieren').click();
  await page.getByPlaceholder('Duplikatname').fill("Haus 'Süd'");
  await agree(page, 'Duplikat anlegen');
  await category(page, "Personal[Haus 'Süd']").waitFor();
  await chosen(page).first().waitFor({ state: 'detached' });
  await level(page, 0, '4').click();
  await page.locator('cat-box').nth(2).locator('.yc').waitFor();
  await photograph(page, question(page, 0));
  await question(page, 0).locator('.photo.done').waitFor();

  // the whole check is there again after a restart
  await page.reload();
  await category(page, 'Personal').waitFor();
  expect(await chosen(page).count()).toBe(answered);
  await button(page, 'Kategorien').click();
  await button(page, "Personal [Haus 'Süd']").click();
  await question(page, 0).locator('.photo.done').waitFor();
  expect(await chosen(page).count()).toBe(1);

  await button(page, /^Ausblenden/).click();
  await agree(page, 'Das löscht auch, was dort eingetragen ist: Antworten, Fotos.');
  await category(page, 'Personal').waitFor();
  expect(await chosen(page).count()).toBe(answered);
  await button(page, 'Kategorien').click();
  await button(page, "Personal [Nachtschicht 'Süd']").waitFor();
  expect(await button(page, "Personal [Haus 'Süd']").count()).toBe(0);
});

test('a category can be left out once its last question is hidden', async ({ page, server }) => {
  const winter = server.rows('vrk_categories').find(({ name }) => name === 'Winterdienst')!;
  const questions = server
    .rows('vrk_questions')
    .filter(({ ref, pflicht }) => ref === winter.id && !pflicht)
    .slice(0, 2);
  await openServiceCheck(page, server, 'Unterhaltsreinigung Rathaus', 'QsMenuBewertungPage', {
    quest_last: JSON.stringify({ 3: questions.map(({ id }) => ({ id })) }),
    quest_hide: '[]',
  });
  await button(page, 'Kategorien').click();
  await button(page, 'Winterdienst').click();
  await category(page, 'Winterdienst').waitFor();
  await button(page, 'Frage ausblenden').first().click();
  await button(page, 'Frage wieder einblenden').waitFor();
  expect(await page.locator('ion-alert').count()).toBe(0);
  await button(page, 'Frage ausblenden').click();
  await agree(page, 'Alle Fragen dieser Kategorie wurden ausgeblendet.');
  await category(page, 'Erreichbarkeit').waitFor();
  await button(page, 'Kategorien').click();
  await button(page, 'Außenanlagen').waitFor();
  expect(await button(page, 'Winterdienst').count()).toBe(0);
});

test('a questionnaire of which only the answered questions came back is asked as a whole', async ({
  page,
  server,
}) => {
  await openServiceCheck(page, server, 'Nutzerbefragung Kita', 'QsMenuFragenkatalogPage');
  await expect.poll(() => chosen(page).count()).toBe(2);
  const next = page.locator('cat-box').nth(2).getByRole('button', { name: 'nächste Kategorie' });
  await next.click();
  await expect.poll(() => chosen(page).count()).toBe(0);
  // school grades begin at 1
  expect(await level(page, 0, '0').count()).toBe(0);
  await level(page, 0, '3').click();
  await question(page, 0).getByRole('button', { name: 'Bemerkung' }).click();
  await page.locator('ion-alert input').fill("Flur 'Nord'");
  await agree(page, 'Bemerkung bearbeiten');
  await question(page, 0).locator('.bm.done').waitFor();
  expect(await button(page, 'Frage ausblenden').count()).toBe(0);

  await page.reload();
  await expect.poll(() => chosen(page).count()).toBe(2);
  await next.click();
  await question(page, 0).locator('.bm.done').waitFor();
  expect(await chosen(page).count()).toBe(1);
  await button(page, 'zurück').click();
  await page.locator('evaluation-frame').waitFor({ state: 'detached' });
});
