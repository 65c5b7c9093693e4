import type { Page } from 'playwright-core';

import { addRows, agree, openModule, photograph, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const rate = (page: Page, nr: number, level: string) =>
  question(page, nr).getByRole('checkbox', { name: level }).click();
const chosen = (page: Page) => page.locator('fragen-box').getByRole('checkbox', { checked: true });
/** That of the third level, where the user is. */
const category = (page: Page, name: string) =>
  page.locator('cat-box').nth(2).getByText(name, { exact: true }).waitFor();

async function download(page: Page, name: string): Promise<void> {
  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByRole('button', { name }).click();
  await button(page, 'Herunterladen (1)').click();
  await page.locator('download-card').waitFor({ state: 'detached' });
}

async function upload(page: Page): Promise<void> {
  await page.getByRole('checkbox', { name: 'alle auswählen' }).click();
  await button(page, /^Hochladen \(/).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await page.locator('ion-alert', { hasText: 'Unterschrift' }).getByText('nein').click();
  await uploaded(page, 'hochgeladen');
  await page.getByText('keine Qualitätssicherung vorhanden').waitFor();
}

test('a category is asked once more, and what was entered for the copy goes up or goes with it', async ({
  page,
  server,
}) => {
  await openModule(page, 'QsListePage');
  await download(page, 'Jahresprüfung Rathaus');
  await button(page, 'Unterhaltsreinigung Rathaus').first().click();
  await category(page, 'Personal');
  const answered = await chosen(page).count();
  expect(answered).toBeGreaterThan(1);

  const double = async (name: string) => {
    await button(page, 'Duplizieren').click();
    await page.getByPlaceholder('Duplikatname').fill(name);
    await agree(page, 'Duplikat anlegen');
    await category(page, `Personal [${name}]`);
    await chosen(page).first().waitFor({ state: 'detached' });
    await rate(page, 0, '4');
    await page.locator('cat-box').nth(2).locator('.yc').waitFor();
    await photograph(page, question(page, 0));
    await question(page, 0).locator('.photo.done').waitFor();
  };
  await double("Haus 'Süd'");
  // the whole check is there again after a restart
  await page.reload();
  await category(page, 'Personal');
  expect(await chosen(page).count()).toBe(answered);
  await double('Probe');
  await button(page, /^Ausblenden/).click();
  await agree(page, 'Das löscht auch, was dort eingetragen ist: Antworten, Fotos.');
  await category(page, 'Personal');
  expect(await chosen(page).count()).toBe(answered);
  await button(page, 'Kategorien').click();
  await button(page, "Personal [Haus 'Süd']").click();
  await question(page, 0).locator('.photo.done').waitFor();

  await button(page, 'zurück').click();
  await upload(page);
  const copies = server.rows('vrk_audit_questions_dup_cat');
  const { id } = copies.find(({ name }) => name === "Haus 'Süd'")!;
  expect(copies.some(({ name }) => name === 'Probe')).toBe(false);
  expect(
    server.rows('vrk_audit_questions_dup').filter(({ komponente }) => komponente === id),
  ).toMatchObject([{ punkte: 4 }]);
  expect(server.photos()).toMatchObject([{ kette: expect.stringContaining(`_${id}_`) }]);
});

test('a category can be left out once its last question is hidden', async ({ page, server }) => {
  const check = server.rows('vrk_audits').find(({ name }) => name === 'Glasreinigung Rathaus')!;
  const optional = server.rows('vrk_questions').filter(({ pflicht }) => !pflicht);
  const quest_last = ['Personal', 'Nachweise'].flatMap((name) => {
    const { id } = server.rows('vrk_categories').find((each) => each.name === name)!;
    return optional.filter(({ ref }) => ref === id).slice(0, 2);
  });
  await openModule(page, 'QsListePage');
  await page.getByText('keine Qualitätssicherung vorhanden').waitFor();
  await addRows(page, {
    vrk_audits: [{ ...check, quest_last: JSON.stringify({ 3: quest_last }) }],
  });
  await button(page, 'Glasreinigung Rathaus').first().click();
  await category(page, 'Personal');
  await button(page, 'Frage ausblenden').first().click();
  await button(page, 'Frage wieder einblenden').waitFor();
  expect(await page.locator('ion-alert').count()).toBe(0);
  await button(page, 'Frage ausblenden').click();
  await agree(page, 'Alle Fragen dieser Kategorie wurden ausgeblendet.');
  await category(page, 'Material und Geräte');
  await button(page, 'Kategorien').click();
  await button(page, 'Nachweise').waitFor();
  expect(await button(page, 'Personal').count()).toBe(0);
});

test('a questionnaire is asked as a whole, though only its answers were on the server', async ({
  page,
  server,
}) => {
  await openModule(page, 'QsListePage');
  await download(page, 'Nutzerbefragung Kita');
  const open = () => button(page, 'Fragenkatalog: Nutzerbefragung Kita').click();
  const next = () => button(page, 'nächste Kategorie').last().click();
  await open();
  await expect.poll(() => chosen(page).count()).toBe(2);
  await next();
  await expect.poll(() => chosen(page).count()).toBe(0);
  // school grades begin at 1
  expect(await question(page, 0).getByRole('checkbox', { name: '0' }).count()).toBe(0);
  expect(await button(page, 'Frage ausblenden').count()).toBe(0);
  await rate(page, 0, '3');
  await question(page, 0).getByRole('button', { name: 'Bemerkung' }).click();
  await page.locator('ion-alert textarea').fill("Flur 'Nord'");
  await agree(page, 'Bemerkung bearbeiten');
  await question(page, 0).locator('.bm.done').waitFor();

  await button(page, 'zurück').click();
  await upload(page);
  const answers = server.rows('vrk_audit_questionsfk');
  expect(answers.at(-1)).toMatchObject({ punkte: 3, bemerkung: "Flur 'Nord'" });
  await download(page, 'Nutzerbefragung Kita');
  await open();
  await next();
  await expect.poll(() => chosen(page).count()).toBe(1);
  expect(await question(page, 1).count()).toBe(1);
});
