import type { Page } from 'playwright-core';

import { agree, choose, downloadActivity, openModule, photograph, uploaded } from './device';
import { openQuickCheck } from './quick-check';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const question = (page: Page, nr: number) => page.locator('fragen-box section').nth(nr);
const rate = (page: Page, nr: number, level: string) =>
  question(page, nr).getByRole('checkbox', { name: level }).click();
const line = (page: Page, name: string) =>
  page.locator('tree-menu .row').filter({ hasText: name }).locator('.marker');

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
  const remark = page.locator('ion-alert textarea');
  await remark.click();
  await remark.pressSequentially('Ecken\nSockel');
  await agree(page, 'Bemerkung bearbeiten');
  await question(page, 1).locator('.bm.done').click();
  expect(await remark.inputValue()).toBe('Ecken\nSockel');
  // a phone may end the app while another one is in front
  await remark.fill('Ecken, Sockel und');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  // it leaves some time for that
  await page.waitForTimeout(1000);
  await page.reload();
  await question(page, 1).locator('.bm.done').click();
  expect(await remark.inputValue()).toBe('Ecken, Sockel und');
  // or load a page anew that is shown
  await remark.fill('Ecken, Sockel und Tür');
  await page.waitForTimeout(1500);
  await page.reload();
  await question(page, 1).locator('.bm.done').click();
  expect(await remark.inputValue()).toBe('Ecken, Sockel und Tür');
  await agree(page, 'Bemerkung bearbeiten');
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
  // the app starts anew, which takes longer than a poll waits
  await question(page, 0).getByRole('textbox').waitFor();
  await expect.poll(() => question(page, 0).getByRole('textbox').inputValue()).toBe('3');
});

test('a check that the server has already takes no more answers', async ({ page, server }) => {
  await openQuickCheck(page, server, { online_id: -46 });
  await agree(page, 'Schon auf dem Server');
  await page.locator('evaluation-frame').waitFor({ state: 'detached' });
});

test('rooms join a check, are asked about several categories, and lose one', async ({
  page,
  server,
}) => {
  await openQuickCheck(page, server, { special: 0 });
  await page.locator('tree-menu').getByText('Noch ist nichts ausgewählt.').waitFor();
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
  // from the last question to the first one of the next category, with the arrow under the thumb
  await question(page, 2).evaluate((last) => last.scrollIntoView({ block: 'end' }));
  const place = await categories.nth(2).boundingBox();
  await categories.nth(2).getByRole('button').first().click();
  await question(page, 0).getByRole('checkbox', { checked: true }).waitFor();
  const top = async () => (await question(page, 0).boundingBox())!.y;
  await expect.poll(top).toBeGreaterThan(place!.y + place!.height);
  expect(await categories.nth(2).boundingBox()).toEqual(place);
  // room and category can be read below each other while the questions scroll
  await question(page, 2).evaluate((last) => last.scrollIntoView());
  const room = (await page.locator('.element').boundingBox())!;
  const category = (await categories.nth(2).boundingBox())!;
  expect(category.y).toBeCloseTo(room.y + room.height, 0);
  expect(category.y + category.height - room.y).toBeLessThan(110);
  await page.locator('qc-bar').getByRole('button', { name: 'Ausblenden' }).click();
  await agree(page, 'Das löscht auch, was dort eingetragen ist: Antworten.');
  await expect.poll(() => categories.nth(2).locator('strong').innerText()).not.toBe(name);

  // the next one is most likely in the same building
  await button(page, 'Räume').click();
  await button(page, 'Raum auswählen').click();
  await button(page, /^Gebäude.*Mensa/).waitFor();
  await button(page, 'zurück').last().click();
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

test('what was entered in a check reaches the server, and comes back with it', async ({
  page,
  server,
}) => {
  await openModule(page, 'QcListePage');
  await button(page, 'Anlegen').click();
  await page.getByLabel('Checkname').fill('Rundgang');
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await choose(page, /^Template:/, 'Raumreinigung nach Raumart (S)');
  await choose(page, /^Variante:/, 'Punkte: 5, Standard');
  await button(page, 'anlegen').last().click();
  await button(page, /^Hauptgebäude/).click();
  await button(page, /^0.05/).click();
  await rate(page, 0, '2');
  await question(page, 1).getByRole('button', { name: 'Maßnahmen' }).click();
  await page.getByLabel('Beschreibung').fill('Regal wischen');
  await button(page, /^Frist/).click();
  await page.getByRole('button', { name: 'OK', exact: true }).last().click();
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Maßnahme wurde angelegt!').waitFor();
  await page.getByRole('heading', { name: 'Maßnahme bearbeiten' }).waitFor();
  await button(page, 'zurück').last().click();
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  await photograph(page, question(page, 0));
  await button(page, 'zurück').click();

  const check = page.locator('list-card entry-row').filter({ hasText: 'Rundgang' });
  await check.getByText(/^1\W+\d+\W+1$/).waitFor();
  await check.getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie den Check hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  const { id } = server.rows('vrk_raumbuch_quickcheck').at(-1)!;
  const answers = server.rows('vrk_raumbuch_questions');
  expect(answers.filter(({ quickcheck_id }) => quickcheck_id === id)).toMatchObject([
    { punkte: 2 },
  ]);
  expect(server.rows('vrk_massnahmen').at(-1)).toMatchObject({
    aid: id,
    beschreibung: 'Regal wischen',
  });
  expect(server.photos()).toHaveLength(1);

  await button(page, 'Herunterladen').click();
  await page.locator('download-card').getByRole('button', { name: 'Rundgang' }).last().click();
  await button(page, 'Herunterladen (1)').click();
  await check.getByRole('button', { name: 'Rundgang' }).first().click();
  await page.getByRole('heading', { name: /^0.05/ }).waitFor();
  // the questions that were open are still there, and so the room isn't done
  await page.locator('.element .yc').waitFor();
  await question(page, 0).getByRole('checkbox', { checked: true }).waitFor();
  expect(await page.locator('fragen-box section').count()).toBeGreaterThan(2);
});

test('the check of an activity is confirmed below its questions, and goes up after it', async ({
  page,
  server,
}) => {
  const rated = () => server.rows('vrk_raumbuch_questions').filter(({ punkte }) => punkte === 3);
  const before = rated().length;
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Sauberkeit Klassenräume');
  await page.locator('akt-row').getByRole('button').first().click();
  await page.locator('tree-menu .level3 .name').first().click();
  await rate(page, 0, '3');
  await photograph(page, question(page, 0));
  await page.getByRole('switch', { name: 'Bestätigen' }).click();
  await page.getByRole('switch', { name: 'Bestätigt' }).waitFor();
  await button(page, 'zurück').click();
  await page.getByRole('checkbox', { name: 'Sauberkeit' }).click();
  await button(page, 'Hochladen (1)').click();
  server.fail('uploaddatei', { kind: 'errorBefore' });
  await agree(page, 'Möchten Sie die Aktivität(en) hochladen?');
  await agree(page, '1 Eintrag ist hochgeladen. Was fehlt');
  await page.getByText('Keine einmaligen Aktivitäten').waitFor();
  expect(rated()).toHaveLength(before + 1);

  // what stayed behind shows where the user has sent it
  await button(page, 'hochladen: 1').click();
  await agree(page, 'Möchten Sie');
  await uploaded(page, 'Die Information wurde erfolgreich hochgeladen');
  expect(server.photos()).toHaveLength(1);
  await page.goto('/QcListePage');
  await page.getByText('kein Check vorhanden').waitFor();
});
