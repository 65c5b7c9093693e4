import type { Page } from 'playwright-core';

import { agree, choose } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

test.override({ built: 'gallery' });

const dialog = (page: Page) => page.locator('page-auswahlhelper');
const button = (page: Page, name: string) => dialog(page).getByRole('button', { name });

async function start(page: Page, record: string): Promise<void> {
  await page.goto('/auswahlhelper');
  await page.getByRole('button', { name: 'Download the account' }).click();
  await page.getByText(/\d objects/).waitFor();
  await page.getByRole('button', { name: record, exact: true }).click();
}

async function result(page: Page) {
  await page.locator('ion-modal').waitFor({ state: 'detached' });
  return JSON.parse(await page.locator('output').innerText());
}

test('step by step to an installation, what is reported for it, and on', async ({
  page,
  server,
}) => {
  const fault = server.rows('vrk_stoerung').find(({ anlage_id, status }) => anlage_id && !status)!;
  const unit = server.rows('vrk_anlagen').find(({ id }) => id === fault.anlage_id)!;
  const object = server.rows('vrk_objekte').find(({ id }) => id === unit.objekt_id)!;
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === unit.geb_id)!;

  await start(page, 'Fault');
  await dialog(page).getByText('Anlage', { exact: true }).click();
  await choose(page, 'Objekt:', object.kurzname);
  await choose(page, 'Gebäude:', building.bezeichnung!);
  const pick = async () => {
    await button(page, 'Anlage auswählen:').click();
    await page.locator('such-liste').getByText(unit.name, { exact: true }).click();
  };
  await pick();

  server.fail('checkMst', { kind: 'errorBefore' });
  await button(page, 'überprüfen').click();
  await agree(page, 'Interner Fehler');
  await button(page, 'überprüfen').click();
  await dialog(page).getByText('Störungen in der Anlage').waitFor();
  const line = dialog(page).getByText(`Nr ${fault.nr} - ${fault.beschreibung}`);
  await line.waitFor();

  // Without an installation there is nothing to go on with.
  await button(page, 'Leeren').click();
  await line.waitFor({ state: 'detached' });
  await dialog(page).locator('ion-footer ion-button[disabled]').nth(1).waitFor();
  await pick();
  await button(page, 'übernehmen').click();
  expect(await result(page)).toMatchObject({
    objekt_id: unit.objekt_id,
    typ: 'Anlage',
    mstname: unit.name,
    selectedItem: unit.id,
  });
});

test('the code on a room finds it; going back chooses nothing', async ({ page, server }) => {
  const room = server.rows('vrk_raumbuch').findLast(({ geschoss }) => geschoss > 0)!;
  await start(page, 'Ticket');
  await dialog(page).getByText('Raum', { exact: true }).click();
  const scan = async (code: string) => {
    await showCode(page, code);
    await button(page, 'Code scannen').click();
  };
  await scan('A-17');
  await agree(page, 'Der Barcode konnte nicht zugeordnet werden');
  await button(page, 'Leeren').click();
  await scan(room.barcode!);
  await dialog(page).getByText(room.bezeichnung, { exact: true }).waitFor();
  await button(page, 'übernehmen').click();
  expect(await result(page)).toMatchObject({ typ: 'Raum', selectedItem: room.id });

  await page.getByRole('button', { name: 'Ticket', exact: true }).click();
  await button(page, 'zurück').click();
  expect(await result(page)).toMatchObject({ typ: '', selectedItem: 0 });
});
