import type { Page } from 'playwright-core';

import {
  addRows,
  agree,
  choose,
  openModule,
  photograph,
  runSql,
  takePhoto,
  uploaded,
} from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const rows = (page: Page) => page.locator('list-card entry-row > button');
const titles = (page: Page) => rows(page).locator('strong').allInnerTexts();
const back = (page: Page) => button(page, 'zurück').last().click();
const closed = (page: Page) => page.locator('ion-modal').waitFor({ state: 'detached' });

test('a fault is recorded on an element, found, changed and deleted without a network', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstStoPage');
  await page.getByText('keine Störung vorhanden').waitFor();
  server.fail('*', { kind: 'cutRequest' }, Infinity);

  await button(page, 'Anlegen').click();
  await page.getByRole('radio', { name: 'Gebäude' }).click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await choose(page, /^Gebäude:/, 'Haupthaus');
  await button(page, 'übernehmen').click();
  await page.getByLabel('Beschreibung').fill('Tür klemmt');
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Störung wurde angelegt!').waitFor();
  await back(page);
  await closed(page);

  await button(page, 'Spracheingabe').click();
  await page.getByRole('radio', { name: 'Allgemein (Grundschule Lindenstraße)' }).waitFor();
  await page.getByLabel('Beschreibung').fill('Licht flackert');
  await button(page, 'speichern').click();
  await closed(page);
  await expect.poll(() => titles(page)).toHaveLength(2);

  await rows(page).getByText('Tür klemmt').click();
  await page.getByLabel('Beschreibung').fill('Haustür klemmt');
  await button(page, 'speichern').click();
  await page.getByText('Die Störung wurde aktualisiert!').waitFor();
  await back(page);
  await closed(page);
  const fault = rows(page).filter({ hasText: 'Haustür klemmt' });
  expect(await fault.innerText()).toMatch(/Objekt: Kita Am Anger[^]*Typ: Gebäude\s–\sHaupthaus/);

  await button(page, 'Löschen: Licht flackert').click();
  await agree(page, 'Möchten Sie die Störung löschen?');
  await expect.poll(() => titles(page)).toEqual(['Haustür klemmt']);
});

test('what the server did not confirm stays, ticked for the next try @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstStoPage');
  await button(page, 'Anlegen').waitFor();
  const faults = ['Riss', 'Leck', 'Lärm'].map((beschreibung, i) => ({
    id: 1000000 + i,
    beschreibung,
    datum: `2027-0${3 - i}-01 08:00:00`,
    objekt_id: 1,
  }));
  await addRows(page, {
    vrk_stoerung: faults,
    bilder_protokoll: [
      { tp: 'stobilder', pfad: 'Tarvo/stobilder/s1000000', fname: 'riss.jpg', lokalid: 1000000 },
      // of a quick check's fault, which went up without it
      { tp: 'qcstobilder', pfad: 'Tarvo/qcstobilder/s5', fname: 'a.jpg', lokalid: 5, tosend: 1 },
    ],
  });
  await button(page, 'hochladen: 1').click();
  await agree(page, 'Es gibt Bilder, die nicht hochgeladen wurden');
  await uploaded(page, 'Die Information wurde erfolgreich hochgeladen.');
  await expect.poll(() => server.photos()).toHaveLength(1);
  await expect.poll(() => titles(page)).toEqual(['Lärm', 'Leck', 'Riss']);
  await page.getByText('alle auswählen').click();
  server.fail('testConnection', { kind: 'slow', ms: 1000 }, 2);
  server.fail('uploadmst', { kind: 'skips', id: 1000001 });
  await button(page, 'Hochladen (3)').click();
  await agree(page, 'Möchten Sie 3 Störungen hochladen?');
  await page.getByText('Die Störungen werden hochgeladen').waitFor();
  await agree(page, /2 Einträge sind hochgeladen.*Leck/);
  await expect.poll(() => titles(page)).toEqual(['Leck']);
  expect(server.photos()).toHaveLength(2);

  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Störung hochladen?');
  await agree(page, /keine klare Antwort.*: Störung Leck/);
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('keine Störung vorhanden').waitFor();
  expect(
    server.rows('vrk_stoerung').filter(({ beschreibung }) => beschreibung === 'Leck'),
  ).toHaveLength(1);
});

test('a room shows its own faults, and takes a new one', async ({ page, server }) => {
  await openModule(page, 'RListePage');
  await button(page, 'Anlegen').waitFor();
  const floor = server.rows('vrk_raumbuch').find(({ geschoss }) => !geschoss)!;
  const { objekt_id } = floor;
  const room = { objekt_id, geschoss: floor.id, in_bearbeitung: 1, online_id: 5 };
  await addRows(page, {
    vrk_raumbuch: [{ ...room, id: 1000000, bezeichnung: 'Werkstatt' }],
    vrk_stoerung: [
      { id: 1000000, objekt_id, raum_id: 1000000, beschreibung: 'Licht flackert' },
      { id: 1000001, objekt_id, raum_id: 7, beschreibung: 'woanders' },
    ],
  });
  server.fail('*', { kind: 'cutRequest' }, Infinity);
  await rows(page).getByText('Werkstatt').click();
  const faults = button(page, /Störungen/);
  await faults.getByText('1').click();
  const list = page.locator('app-mst-sto');
  await expect.poll(() => titles(page)).toContain('Licht flackert');
  expect(await list.getByText('woanders').count()).toBe(0);
  await list.getByRole('button', { name: 'Anlegen' }).click();
  await page.getByText('Störung in Werkstatt').waitFor();
  await page.getByLabel('Beschreibung').fill('Boden nass');
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await photograph(page);
  await back(page);
  await expect.poll(() => list.locator('entry-row').count()).toBe(2);
  await back(page);
  await faults.getByText('2').waitFor();
});

test('an installation whose category was deleted can have a fault, from the choice to its upload', async ({
  page,
  server,
}) => {
  await openModule(page, 'MstStoPage');
  await button(page, 'Anlegen').waitFor();
  await runSql(page, 'UPDATE vrk_anlagen SET tech_id = 0');
  const unit = server.rows('vrk_anlagen').find(({ archiviert }) => !archiviert)!;
  const building = server.rows('vrk_raumbuch_gebaeude').find(({ id }) => id === unit.geb_id)!;
  const object = server.rows('vrk_objekte').find(({ id }) => id === unit.objekt_id)!;

  await button(page, 'Anlegen').click();
  await page.getByRole('radio', { name: 'Anlage' }).click();
  await choose(page, /^Objekt:/, object.kurzname);
  await choose(page, /^Gebäude:/, building.bezeichnung!);
  await button(page, 'Anlage auswählen').click();
  await page.locator('such-liste').getByText(unit.name, { exact: true }).click();
  await button(page, 'übernehmen').click();
  await page.getByLabel('Beschreibung').fill('Pfeift nachts');
  await page.locator('module-form-bar').getByRole('button', { name: 'anlegen' }).click();
  await page.getByText('Die neue Störung wurde angelegt!').waitFor();
  await back(page);
  await closed(page);
  await rows(page).getByText(`${building.bezeichnung}\u00a0› ${unit.name}`).click();
  await button(page, 'Hochladen').click();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  const sent = server
    .rows('vrk_stoerung')
    .find(({ beschreibung }) => beschreibung === 'Pfeift nachts');
  expect(sent).toMatchObject({ anlage_id: unit.id, objekt_id: unit.objekt_id });
});

test('what was typed is stored when the app ends behind the camera', async ({ page }) => {
  await openModule(page, 'MstStoPage');
  await button(page, 'Anlegen').waitFor();
  const fault = { id: 1000000, objekt_id: 1, kat: 1, st_prioritaet: '1' };
  await addRows(page, { vrk_stoerung: [{ ...fault, beschreibung: 'Leck' }] });
  await rows(page).getByText('Leck').click();
  await page.getByLabel('Beschreibung').fill('Leck am Ventil');
  await takePhoto(page, page);
  await page.reload();
  await rows(page).getByText('Leck am Ventil').waitFor();
});
