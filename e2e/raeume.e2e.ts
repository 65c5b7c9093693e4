import type { Page } from 'playwright-core';

import { colleague } from './colleague';
import { addRows, agree, choose, openModule, photograph, takePhoto, uploaded } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

const CODE = 'A&1#2';
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const rows = (page: Page) => page.locator('list-card entry-row');
const back = (page: Page) => button(page, 'zurück').last().click();

async function create(page: Page, what: 'Gebäude' | 'Etage', name: string): Promise<void> {
  await button(page, `+ ${what}`).click();
  await page.locator('ion-alert input').fill(name);
  await agree(page, `${what} anlegen`);
}

test('a room is made in a new building, labelled, photographed and sent @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'RListePage');
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await create(page, 'Gebäude', 'Irrtum');
  await back(page);
  await agree(page, 'Ihre Eingaben');
  await button(page, 'Anlegen').click();
  await choose(page, /^Objekt:/, 'Kita Am Anger');
  await create(page, 'Gebäude', 'Anbbau');
  await create(page, 'Gebäude', ' Anbau <Süd> ');
  await create(page, 'Etage', "Zwischen'geschoss");
  await choose(page, /keine Auswahl/, 'VF Verkehrsflächen');
  await choose(page, /keine Auswahl/, 'Flur');
  await page.getByLabel('Raumname').fill("Müller's Flur");
  await page.getByLabel('Fläche', { exact: true }).fill('12,5');
  await showCode(page, CODE);
  await button(page, 'Code scannen').click();
  await agree(page, 'Barcode ersetzen');
  await page.locator('code-row').getByText(CODE).waitFor();
  await button(page, 'Raum anlegen').last().click();
  await page.getByText('Der Raum wurde angelegt!').waitFor();
  await photograph(page);
  await back(page);
  await agree(page, 'Noch ohne Raum: Gebäude Anbbau');
  await rows(page).getByText("Anbau <Süd> - Zwischen'geschoss").waitFor();

  // the next one starts beside it, and can be deleted
  await button(page, 'Anlegen').click();
  await page.getByLabel('Raumname').fill('Zweiter');
  await button(page, 'Raum anlegen').last().click();
  await page.getByText('Der Raum wurde angelegt!').waitFor();
  await back(page);
  await page.getByLabel('löschen: Zweiter').click();
  await agree(page, 'Möchten Sie den Raum löschen?');
  await expect.poll(() => rows(page).count()).toBe(1);

  await page.getByText('alle auswählen').click();
  await button(page, 'Hochladen (1)').click();
  server.fail('daUpload', { kind: 'slow', ms: 2000 });
  await agree(
    page,
    /Möchten Sie den Raum hochladen\?Neue Etagen gehen mit hoch: Zwischen'geschoss/,
  );
  // on its way it is about to get another id, under which the form couldn't save it
  const progress = page.getByRole('alertdialog').and(page.locator('.progressclass'));
  await progress.waitFor();
  await page.touchscreen.tap(195, 40);
  await progress.waitFor({ state: 'detached' });
  await rows(page).getByText("Müller's Flur").click();
  await progress.waitFor();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('kein Raum vorhanden').waitFor();
  const [floor, room] = server.rows('vrk_raumbuch').slice(-2);
  expect(floor.bezeichnung).toBe("Zwischen'geschoss");
  expect(room).toMatchObject({
    bezeichnung: "Müller's Flur",
    barcode: CODE,
    flaeche: 12.5,
    geschoss: floor.id,
  });
  const buildings = server.rows('vrk_raumbuch_gebaeude').map((each) => each.bezeichnung);
  expect(buildings.at(-1)).toBe('Anbau <Süd>');
  expect(buildings).not.toContain('Irrtum');
  expect(buildings).not.toContain('Anbbau');
  await expect.poll(() => server.photos().length).toBe(1);

  // the label finds it, and asks for its activities by the whole code
  const asked = page.waitForRequest(/checkRaeumeAkt/);
  await button(page, 'Scannen').click();
  await page.getByText('Raum bearbeiten').waitFor();
  expect(new URL((await asked).url()).searchParams.get('bc')).toBe(CODE);
  expect(await page.getByLabel('Raumname').inputValue()).toBe("Müller's Flur");
});

test('a known room opens as the server has it, and goes back with its records', async ({
  page,
  server,
}) => {
  const call = await colleague(server);
  const [room, held] = server
    .rows('vrk_raumbuch')
    .filter((each) => each.geschoss && !each.archiviert);
  const { id, objekt_id, bezeichnung } = room;
  const { kurzname } = server.rows('vrk_objekte').find((each) => each.id === objekt_id)!;
  await openModule(page, 'RListePage');
  await button(page, 'Anlegen').waitFor();
  await addRows(page, {
    vrk_stoerung: [{ id: 1000000, objekt_id, raum_id: id, beschreibung: 'Licht flackert' }],
    vrk_mangel: [{ id: 1000000, objekt_id, raum_id: id, bezeichnung: 'Riss' }],
    bilder_protokoll: [
      {
        tp: 'mglbilder',
        pfad: 'Tarvo/mglbilder/m1000000',
        fname: 'riss.jpg',
        lokalid: 1000000,
        objekt_id,
      },
    ],
  });
  await call('daUpload', { raume: [{ ...room, online_id: id, bezeichnung: 'Umbenannt' }] });
  await call('blockMstIds', { data1: [held.id] }, '&typ=raeume');

  await button(page, 'Suchen').click();
  await choose(page, /^Objekt:/, kurzname);
  const open = async (name: string) => {
    const search = page.locator('register-search');
    await search.getByRole('button', { name: 'Suchen' }).click();
    await search.getByText(name).click();
  };
  const name = page.getByLabel('Raumname');
  const save = button(page, 'Raum speichern');
  await open(held.bezeichnung);
  await page.getByText('Ein anderer Benutzer verwendet').waitFor();
  expect(await save.count()).toBe(0);
  await back(page);

  server.fail('loadRaeumeData', { kind: 'emptyReply' });
  await button(page, 'Suchen').click();
  await open(bezeichnung);
  await agree(page, 'Überprüfung des Raums nicht möglich');
  expect(await name.inputValue()).toBe(bezeichnung);
  await back(page);
  await button(page, 'Suchen').click();
  await open(bezeichnung);
  await expect.poll(() => name.inputValue()).toBe('Umbenannt');
  await button(page, /Störungen/)
    .getByText('1')
    .waitFor();

  const locked = () => call('checkSperrung', { data1: [id] }, '&typ=raeume');
  const change = async (text: string) => {
    await name.fill(text);
    await save.click();
    await page.getByText('Der Raum wurde aktualisiert!').waitFor();
    await expect.poll(locked).toEqual([`${id}`]);
    await back(page);
    await rows(page).locator('ion-checkbox').click();
    await button(page, 'Hochladen (1)').click();
    await agree(page, 'Möchten Sie den Raum hochladen?');
  };
  await change('Lager 7');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('kein Raum vorhanden').waitFor();
  expect(await locked()).toEqual([]);
  expect(server.rows('vrk_raumbuch').find((each) => each.id === id)?.bezeichnung).toBe('Lager 7');
  expect(server.rows('vrk_stoerung').at(-1)).toMatchObject({ beschreibung: 'Licht flackert' });
  expect(server.rows('vrk_mangel').at(-1)).toMatchObject({ bezeichnung: 'Riss', raum_id: id });
  expect(server.photos()).toHaveLength(1);

  // what the server took is gone from the list, whatever happens to its lock
  await button(page, 'Suchen').click();
  await open('Lager 7');
  server.fail('setAppNull', { kind: 'errorBefore' });
  await change('Archiv');
  await agree(page, 'Die Räume sind für andere noch gesperrt');
  await page.getByText('kein Raum vorhanden').waitFor();
});

test('what the server has stored without an answer is marked, and known again before it goes once more', async ({
  page,
  server,
}) => {
  await openModule(page, 'RListePage');
  const floor = server.rows('vrk_raumbuch').find(({ geschoss }) => !geschoss)!;
  const room = { id: 1000000, objekt_id: floor.objekt_id, geschoss: floor.id, in_bearbeitung: 1 };
  await addRows(page, { vrk_raumbuch: [{ ...room, bezeichnung: 'Werkstatt' }] });
  await rows(page).locator('ion-checkbox').click();
  server.fail('daUpload', { kind: 'errorAfter' });
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie den Raum hochladen?');
  await agree(page, 'Raum Werkstatt');
  await rows(page).getByText('Antwort unklar').waitFor();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie den Raum hochladen?');
  await agree(page, /An derselben Stelle.*: Raum Werkstatt/);
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('kein Raum vorhanden').waitFor();
  expect(
    server.rows('vrk_raumbuch').filter(({ bezeichnung }) => bezeichnung === 'Werkstatt'),
  ).toHaveLength(1);
});

test('what was typed is stored when the app ends behind the camera', async ({ page, server }) => {
  const room = server.rows('vrk_raumbuch').find((each) => each.geschoss && each.barcode)!;
  await openModule(page, 'RListePage');
  await showCode(page, `${room.barcode}`);
  await button(page, 'Scannen').click();
  await page.getByLabel('Raumname').fill('Serverraum');
  await takePhoto(page, page);
  await page.reload();
  await rows(page).getByText('Serverraum').waitFor();
});
