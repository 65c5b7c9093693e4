import type { Page } from 'playwright-core';

import { addRows, agree, choose, openModule, photograph, uploaded } from './device';
import { describe, expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const row = (page: Page, text: string) =>
  page.locator('list-card entry-row').filter({ hasText: text });
const closed = (page: Page) => page.locator('ion-modal').waitFor({ state: 'detached' });

/** Fills the form of a new measure and stores it. */
async function create(page: Page, beschreibung: string): Promise<void> {
  await page.getByLabel('Beschreibung').fill(beschreibung);
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Maßnahme wurde angelegt!').waitFor();
}

test('a standard measure for a room goes up with its photo, is found and taken over @phones', async ({
  page,
  server,
}) => {
  const { raum_id } = server.rows('vrk_massnahmen').find((mn) => mn.raum_id > 0)!;
  const room = server.rows('vrk_raumbuch').find(({ id }) => id === raum_id)!;
  const floor = server.rows('vrk_raumbuch').find(({ id }) => id === room.geschoss)!;
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === floor.gebaeude)!;
  const object = server.rows('vrk_objekte').find(({ id }) => id === room.objekt_id)!;

  await openModule(page, 'MnListePage');
  await button(page, 'Anlegen').waitFor();
  // an earlier upload has left it behind
  const left = { pfad: 'Tarvo/stmnbilder/s5', fname: 'a.jpg', lokalid: 5, tosend: 1 };
  await addRows(page, { bilder_protokoll: [{ tp: 'stmnbilder', ...left }] });
  await button(page, 'hochladen: 1').waitFor();
  await button(page, 'Anlegen').click();
  await page.getByRole('radio', { name: 'Raum' }).click();
  await choose(page, /^Objekt:/, object.kurzname);
  await choose(page, /^Gebäude:/, building.bezeichnung!);
  await button(page, /^Raum/).click();
  await page.locator('such-liste').getByText(room.bezeichnung, { exact: true }).click();
  await button(page, 'übernehmen').click();
  await page.getByLabel('Beschreibung').waitFor();
  await button(page, /^Frist/).click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await create(page, 'Leuchte tauschen');
  await photograph(page);
  await button(page, 'zurück').last().click();
  await closed(page);

  await row(page, 'Leuchte tauschen').getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Maßnahme hochladen?');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('keine Maßnahme vorhanden').waitFor();
  const sent = server.rows('vrk_massnahmen').find((mn) => mn.beschreibung === 'Leuchte tauschen')!;
  expect(sent).toMatchObject({ raum_id, mn_art: 'Standart', aid: 0 });
  expect(server.photos()).toHaveLength(2);

  await button(page, 'Herunterladen').click();
  await choose(page, /^Objekte:/, object.kurzname);
  await button(page, 'Suchen').click();
  const results = page.locator('download-card entry-row');
  await results.getByText('Leuchte tauschen').click();
  await button(page, 'Herunterladen (1)').click();
  await row(page, 'Leuchte tauschen').click();
  await page.getByText(`Maßnahme zu ${room.bezeichnung}`).waitFor();
  expect(server.calls.map(({ call }) => call)).toContain('blockMstIds');
});

describe('opened by an evaluation', () => {
  test.override({ built: 'gallery' });

  test('shows and adds its measures, which are counted anew', async ({ page }) => {
    await page.goto('/measure-list');
    await button(page, 'A check with measures').click();
    await button(page, 'Measures (1)').click();
    await row(page, 'Regal sichern').waitFor();
    // of another kind of evaluation with the same number
    expect(await page.locator('list-card entry-row').count()).toBe(1);

    await button(page, 'Anlegen').click();
    await page.getByText('Maßnahme zu Archiv').waitFor();
    // the deadline is that of the measure before
    await create(page, 'Tür ölen');
    await button(page, 'zurück').last().click();
    await closed(page);
    await button(page, 'Löschen: Regal sichern').click();
    await agree(page, 'Möchten Sie die Maßnahme löschen?');
    await row(page, 'Regal sichern').waitFor({ state: 'detached' });
    await row(page, 'Tür ölen').click();
    await page.getByLabel('Beschreibung').waitFor();
    await button(page, 'zurück').last().click();
    await closed(page);

    await button(page, 'zurück').click();
    await button(page, 'Measures (1)').waitFor();
    await expect.poll(() => page.locator('output').innerText()).toBe('Tür ölen');
  });
});
