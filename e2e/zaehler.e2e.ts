import type { Page } from 'playwright-core';

import { day } from '../server/portfolio/day.ts';
import type { TrialServer } from '../server/server.ts';
import { colleague } from './colleague.ts';
import { agree, choose, openModule, runSql, uploaded } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

const OBJECT = 'Rathaus Bahnhofstraße';
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const back = (page: Page) => button(page, 'zurück').last().click();
const rowOf = (page: Page, number: string) => page.locator('entry-row', { hasText: number });

const meterOf = (server: TrialServer, name: string) =>
  server.rows('vrk_energie').find((row) => row.objekt_id === 2 && row.e_bezeichnung === name)!;
const readingsOf = (server: TrialServer, id: number) =>
  JSON.parse(server.rows('vrk_energie').find((row) => row.id === id)!.verbrauch || '[]') as {
    ev_zaehlerstand: number | string;
  }[];

/** The whole stock comes to a device that has no meters. */
async function goOffline(page: Page): Promise<void> {
  await button(page, 'Herunterladen').click();
  await page.getByText('Offline arbeiten').click();
  await button(page, 'Alle Datensammler herunterladen').click();
}

/** Shows the meter with this number, changed or not. */
async function narrowTo(page: Page, number: string): Promise<void> {
  if (await page.locator('search-pane.found').count()) await button(page, 'filtern').click();
  await page.getByLabel('Zählernummer').fill(number);
  const changed = page.getByRole('checkbox', { name: 'nur geänderte' });
  if (await changed.isChecked()) await changed.click();
  await button(page, 'filtern').click();
  await rowOf(page, number).waitFor();
}

async function read(page: Page, what: 'Zählerstand' | 'Verbrauch', value: string): Promise<void> {
  await page.getByRole('textbox', { name: what }).fill(value);
  await button(page, 'speichern').click();
}

test('readings are made offline and go up; a meter that is not confirmed stays @phones', async ({
  page,
  server,
}) => {
  const water = meterOf(server, 'Hauptwasserzähler');
  const power = meterOf(server, 'Stromzähler');
  await openModule(page, 'EnListePage');
  await goOffline(page);
  for (const { e_datensammler } of [water, power]) {
    await narrowTo(page, e_datensammler!);
    await button(page, `Ablesen: ${e_datensammler}`).click();
    await read(page, 'Zählerstand', '12');
    await agree(page, 'Bitte geben Sie einen anderen Zählerstand ein.');
    await page.getByText('Verbrauch', { exact: true }).click();
    await read(page, 'Verbrauch', '50');
    await page.getByText('Ablesung gespeichert').waitFor();
    await back(page);
  }

  await button(page, 'Online').click();
  await agree(
    page,
    'Es müssen zuerst alle bearbeiteten oder neuen Datensammler hochgeladen werden',
  );
  await button(page, 'Filter löschen').click();
  await page.getByText('alle auswählen').click();
  // they have the device's ids in the order in which they came
  const id = 1_000_000 + server.rows('vrk_energie').findIndex((row) => row.id === power.id);
  server.fail('uploadEnergie', { kind: 'skips', id });
  await button(page, 'Hochladen (2)').click();
  await agree(page, 'Möchten Sie 2 Datensammler hochladen?');
  await agree(page, 'Stromzähler');
  await rowOf(page, power.e_datensammler!).waitFor();
  expect(await page.locator('entry-row').count()).toBe(1);

  const before = (row: typeof water) => (JSON.parse(row.verbrauch!) as object[]).length;
  expect(readingsOf(server, water.id)).toHaveLength(before(water) + 1);
  expect(readingsOf(server, power.id)).toHaveLength(before(power));
});

test('a reading that somebody else has overtaken stays with the reason, and is entered anew', async ({
  page,
  server,
}) => {
  const { id, e_datensammler, verbrauch } = meterOf(server, 'Hauptwasserzähler');
  const readings = (JSON.parse(verbrauch!) as object[]).length;
  await openModule(page, 'EnListePage');
  await goOffline(page);
  await narrowTo(page, e_datensammler!);
  await button(page, `Ablesen: ${e_datensammler}`).click();
  await read(page, 'Zählerstand', '20000');
  await page.getByText('Ablesung gespeichert').waitFor();
  await back(page);
  const call = await colleague(server);
  const theirs = {
    id: 1,
    ev_datum: day(0),
    ev_bemerkung: '',
    ev_zaehlerstand: 20001,
    online_id: 1,
  };
  await call('uploadVerbrauchEnergie', { e_id: id, verbrauch: theirs });

  const upload = async () => {
    await rowOf(page, e_datensammler!).getByRole('checkbox').click();
    await button(page, 'Hochladen (1)').click();
    await agree(page, 'Möchten Sie den Datensammler hochladen?');
  };
  await upload();
  await agree(page, /hier 20\.000,00 am .*dort 20\.001,00 am/);
  await button(page, `Ablesen: ${e_datensammler}`).click();
  await button(page, 'Ihre Ablesung löschen').click();
  await agree(page, 'Möchten Sie den Zählerstand löschen?');
  await page.getByText('Nicht hochgeladen').waitFor({ state: 'detached' });
  await back(page);
  await upload();
  await uploaded(page, '1 Eintrag');
  // it stays with the others, for the next reading
  await rowOf(page, e_datensammler!).waitFor();
  expect(readingsOf(server, id)).toHaveLength(readings + 1);
});

test('a label that two meters have opens neither', async ({ page, server }) => {
  const twins = server
    .rows('vrk_energie')
    .filter(({ e_bezeichnung }) => e_bezeichnung!.endsWith('mit gleichem Etikett'));
  await openModule(page, 'EnListePage');
  await goOffline(page);
  await page.getByText('Alle Datensammler sind auf dem Gerät.').waitFor();
  await showCode(page, twins[0]!.barcode!);
  await button(page, 'Scannen').click();
  await agree(page, new RegExp(twins.map((each) => each.e_datensammler).join('.*')));
  expect(await page.locator('meter-form').count()).toBe(0);
});

test('a meter of the server is found, read at once and taken over', async ({ page, server }) => {
  const { id, barcode, e_datensammler, verbrauch } = meterOf(server, 'Hauptwasserzähler');
  const readings = (JSON.parse(verbrauch!) as object[]).length;
  await openModule(page, 'EnListePage');
  await button(page, 'Herunterladen').click();
  await page.getByText('Bitte wählen Sie ein Objekt aus').waitFor();
  expect(await button(page, 'Suchen').count()).toBe(0);
  await choose(page, /^Objekt:/, OBJECT);
  await button(page, 'Suchen').click();
  await button(page, `Ablesen: ${e_datensammler}`).click();

  server.fail('uploadVerbrauchEnergie', { kind: 'cutReply' });
  await read(page, 'Zählerstand', '99999,5');
  await agree(page, 'Achtung!');
  const field = page.getByRole('textbox', { name: 'Zählerstand' });
  expect(await field.inputValue()).toBe('99999,5');
  await button(page, 'speichern').click();
  await page.getByText('Ablesung gespeichert').waitFor();
  await page.getByRole('cell', { name: '99.999,50' }).waitFor();
  expect(readingsOf(server, id)).toHaveLength(readings + 1);
  await back(page);

  const held = meterOf(server, 'Zisterne, bei Kollegen');
  await rowOf(page, held.e_datensammler!).getByRole('button').last().click();
  await page.locator('meter-form').getByRole('button', { name: 'Herunterladen' }).click();
  await agree(page, 'Möchten Sie den Datensammler herunterladen?');
  await agree(page, 'weil jemand anders es gerade bearbeitet: Zisterne');
  await back(page);
  await back(page);

  await showCode(page, barcode!);
  await button(page, 'Scannen').click();
  await page.getByText('Datensammler-Vorschau').waitFor();
  await page.locator('meter-form').getByRole('button', { name: 'Herunterladen' }).click();
  await agree(page, 'Möchten Sie den Datensammler herunterladen?');
  await page.getByText('Datensammler bearbeiten').waitFor();
  await page.getByRole('textbox', { name: 'Zählernummer' }).fill('W-1');
  await button(page, 'speichern').click();
  await page.getByText('Der Datensammler wurde aktualisiert!').waitFor();
  await back(page);
  await rowOf(page, 'W-1').waitFor();
});

test('a filter that hides a new meter says so above the others, and goes with one tap', async ({
  page,
  server,
}) => {
  const number = meterOf(server, 'Hauptwasserzähler').e_datensammler!;
  await openModule(page, 'EnListePage');
  await goOffline(page);
  await page.getByText('Noch nichts geändert').waitFor();
  await choose(page, /^Objekt:/, OBJECT);
  await narrowTo(page, number);
  await button(page, 'Anlegen').click();
  await page.getByRole('textbox', { name: 'Zählernummer' }).fill('W-1');
  await choose(page, /^Objekt:/, OBJECT);
  await button(page, 'anlegen').last().click();
  await page.getByText('Der neue Datensammler wurde angelegt!').waitFor();
  await back(page);
  await page.getByText(`Gefiltert: ${OBJECT}, ${number}`).waitFor();
  expect(await rowOf(page, 'W-1').count()).toBe(0);
  await button(page, 'Filter löschen').click();
  await rowOf(page, 'W-1').waitFor();
  expect(await page.getByText('Gefiltert').count()).toBe(0);
});

test('a device goes offline, also after a download that broke, and online again', async ({
  page,
}) => {
  await openModule(page, 'EnListePage');
  await runSql(
    page,
    `CREATE TRIGGER stop BEFORE INSERT ON vrk_energie_spez BEGIN SELECT raise(ABORT, 'kaputt'); END`,
  );
  await goOffline(page);
  await agree(page, 'Die Information wurde nicht gespeichert');
  await runSql(page, 'DROP TRIGGER stop');
  await page.getByText('kein Datensammler vorhanden').waitFor();

  await goOffline(page);
  await page.getByText('Alle Datensammler sind auf dem Gerät.').waitFor();
  await page.reload();
  await button(page, 'Online').click();
  await agree(page, 'Jetzt können Datensammler wieder heruntergeladen werden');
  await button(page, 'Herunterladen').waitFor();
});
