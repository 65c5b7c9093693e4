import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server';
import { colleague } from './colleague';
import { addRows, agree, goBack, openModule, photograph, uploaded } from './device';
import { expect, test } from './setup';

const A = 1000000;
const NAMES = ['Grundschule Lindenstraße', 'Kita Am Anger'] as const;
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const rows = (page: Page) => page.locator('entry-row');
const idOf = (server: TrialServer, name: string) =>
  server.rows('vrk_objekte').find(({ kurzname }) => kurzname === name)!.id;
const roomsNamed = (server: TrialServer, name: string) =>
  server.rows('vrk_raumbuch').filter(({ bezeichnung }) => bezeichnung === name);

/** Those that nobody but the user of this device can take out. */
async function locked(server: TrialServer): Promise<unknown> {
  const call = await colleague(server);
  const ids = NAMES.map((name) => idOf(server, name));
  return call('checkSperrung', { data1: ids }, '&typ=objekt');
}

async function takeOut(page: Page, ...names: string[]): Promise<void> {
  await button(page, 'herunterladen').click();
  for (const name of names) await page.getByRole('checkbox', { name }).click();
  await button(page, `Herunterladen (${names.length})`).click();
}

async function upload(page: Page, name: string): Promise<void> {
  await page.getByRole('radio', { name }).click();
  await button(page, 'Hochladen (1)').click();
}

/** One of its own fields: without a change only what is new in the object goes up. */
async function change(page: Page, name: string): Promise<void> {
  await rows(page).getByText(name).click();
  await page.getByLabel('Schließanlage').fill('K 2027');
  await button(page, 'Spezifikationen speichern').click();
  await page.getByText('Spezifikationen wurden aktualisiert').waitFor();
}

/** A floor with a room, as they are recorded in the field. */
const recorded = (objekt_id: number) => ({
  vrk_raumbuch: [
    { id: A, objekt_id, bezeichnung: 'Zwischengeschoss', tech_id: 0 },
    { id: A + 1, objekt_id, geschoss: A, bezeichnung: 'Serverraum', tech_id: 0 },
  ],
});

test('an object is taken out, changed, sent and released @phones', async ({ page, server }) => {
  const [school, kita] = NAMES;
  const id = idOf(server, school);
  const call = await colleague(server);
  await call('blockMstIds', { data1: [idOf(server, kita)] }, '&typ=objekt');
  await openModule(page, 'DaObjektePage');
  await page.getByText('Kein Objekt in Bearbeitung').waitFor();

  // somebody else works on one of them
  await takeOut(page, school, kita);
  await agree(page, new RegExp(`Sie dürfen die folgenden Objekte nicht bearbeiten.*${kita}`));
  await page.getByRole('checkbox', { name: kita }).click();
  await button(page, 'Herunterladen (1)').click();
  await rows(page).getByText(school).waitFor();
  expect(await rows(page).allInnerTexts()).toEqual([school]);
  expect(await locked(server)).toEqual([`${id}`]);

  await change(page, school);
  await photograph(page);
  await button(page, /Fotos/).getByText('1').waitFor();
  await addRows(page, recorded(id));

  await upload(page, school);
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('Kein Objekt in Bearbeitung').waitFor();
  expect(await locked(server)).toEqual([]);
  const values = server.rows('vrk_spezifikation_value_objekte');
  expect(values.find(({ value }) => value === 'K 2027')?.target_id).toBe(id);
  const [floor] = roomsNamed(server, 'Zwischengeschoss');
  expect(roomsNamed(server, 'Serverraum')).toMatchObject([{ objekt_id: id, geschoss: floor.id }]);
  expect(server.photos().map(({ kette }) => kette)).toEqual([`objekte_${id}_${id}_${id}_0`]);
});

test('what breaks off halfway is done with the next try', async ({ page, server }) => {
  const [school] = NAMES;
  const id = idOf(server, school);
  await openModule(page, 'DaObjektePage');
  server.fail('getSpezDA', { kind: 'cutReply' });
  await takeOut(page, school);
  await agree(page, 'Fehler beim Herunterladen der Spezifikationen');
  expect(await locked(server)).toEqual([]);
  await button(page, 'Herunterladen (1)').click();
  await change(page, school);
  await goBack(page);
  await addRows(page, recorded(id));

  // the reply doesn't name the object
  server.fail('daUpload', { kind: 'omits', id });
  await upload(page, school);
  await agree(page, new RegExp(`Der Server hat das nicht angenommen.*: Objekt ${school}OK$`));
  expect([await locked(server), roomsNamed(server, 'Serverraum')]).toEqual([[`${id}`], []]);

  // the object goes well, the rooms don't
  server.fail('daUpload', { kind: 'errorBefore', after: 1 });
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Die Einträge sind noch auf dem Gerät');
  expect([await locked(server), roomsNamed(server, 'Serverraum')]).toEqual([[`${id}`], []]);

  await button(page, 'Hochladen (1)').click();
  await agree(page, /keine klare Antwort.*: Etage Zwischengeschoss, Raum Serverraum/);
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('Kein Objekt in Bearbeitung').waitFor();
  expect([await locked(server), roomsNamed(server, 'Serverraum').length]).toEqual([[], 1]);
});

test('a new object is named, synchronised and deleted', async ({ page, server }) => {
  await openModule(page, 'DaObjektePage');
  const create = async (name: string) => {
    await button(page, 'anlegen').click();
    await page.locator('ion-alert input').fill(name);
    await agree(page, 'Objekt anlegen');
    await rows(page).getByText(name).waitFor();
  };
  await create("Müller's <Hof>");
  await create('Irrtum');
  await page.getByLabel('löschen: Irrtum').click();
  await agree(page, 'Möchten Sie das Objekt Irrtum löschen?');
  await expect.poll(() => rows(page).count()).toBe(1);

  await rows(page).getByText('Hof').click();
  await button(page, 'Umbenennen').click();
  await page.locator('ion-alert input').fill('Gutshof');
  await agree(page, 'Objekt bearbeiten');
  await page.getByLabel('Schließanlage').fill('K 1');
  await button(page, 'zurück').last().click();
  await agree(page, 'noch nicht gespeichert');
  await button(page, 'Abgleichen').click();
  await agree(page, 'Abgeglichen. Die Objekte bleiben in Bearbeitung');
  // the server knows it now, and it is still out
  await expect.poll(() => rows(page).allInnerTexts()).toEqual(['Gutshof']);
  expect(server.rows('vrk_objekte').at(-1)?.kurzname).toBe('Gutshof');
  await rows(page).getByText('Gutshof').click();
  await button(page, 'Gebäude').click();
  await page.waitForURL('/DaGebaeudePage');
});
