import { addRows, agree, choose, goBack, openModule } from './device';
import { expect, test } from './setup';

test('a floor of rooms is captured one after the other; one is copied, one deleted, one found again', async ({
  page,
}) => {
  await openModule(page, 'DaRaumePage');
  await page.getByText('Kein Objekt in Bearbeitung').waitFor();
  await addRows(page, {
    vrk_objekte: [{ id: 1000000, kurzname: 'Schule Neu', in_bearbeitung: 1 }],
    vrk_raumbuch_gebaeude: [{ id: 1000000, objekt_id: 1000000, bezeichnung: 'Altbau' }],
  });
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  const list = page.locator('virtual-list');
  const names = () => list.locator('.row .name').allInnerTexts();
  await choose(page, /^Objekt:/, 'Schule Neu');
  await page.getByRole('button', { name: 'Gebäude: Altbau' }).waitFor();
  await button('+ Etage').click();
  await page.locator('ion-alert input').fill('1. OG');
  await agree(page, 'Etage anlegen');

  const save = async (name: string) => {
    await page.getByRole('heading', { name: 'Raum anlegen' }).waitFor();
    await page.getByLabel('Raumname').fill(name);
    await button(/^Raum anlegen$/i).click();
    await page.getByText('Der Raum wurde angelegt!').waitFor();
  };
  await button('Raum anlegen: 1. OG').click();
  await page.getByLabel('Raumname').waitFor();
  await choose(page, /^Kategorie:/, 'VF Verkehrsflächen');
  await choose(page, /^Unterkategorie:/, 'Flur');
  await save('Flur');
  for (const name of ["O'Haras Büro", 'Archiv']) {
    await button('+ Raum').click();
    await save(name);
  }
  await button('zurück').click();
  await button('Raum anlegen: 1. OG').click();
  await save('WC');
  await button('zurück').click();
  await expect.poll(names).toEqual(['Archiv', 'Flur', "O'Haras Büro", 'WC']);

  await button("Kopieren: O'Haras Büro").click();
  await agree(page, "Raum O'Haras Büro kopieren");
  await button('löschen: Archiv').click();
  await agree(page, 'Raum Archiv löschen');
  await expect.poll(names).toEqual(['Flur', "O'Haras Büro", "O'Haras Büro (Kopie)", 'WC']);

  await page.getByRole('searchbox').fill('kopie');
  await expect.poll(names).toEqual(["O'Haras Büro (Kopie)"]);
  await list.getByText('Kopie').click();
  await page.getByText('Schule Neu › Altbau › 1. OG').waitFor();
  await button('Mängel').click();
  await page.getByLabel('Raumname').waitFor({ state: 'hidden' });
  await goBack(page);
  await page.getByLabel('Raumname').fill('Kopierraum');
  await button(/^speichern$/i).click();
  await page.getByText('Der Raum wurde aktualisiert!').waitFor();
  await button('zurück').click();
  await expect.poll(names).toEqual(['Kopierraum']);
  await page.getByRole('searchbox').fill('');
  await expect.poll(names).toEqual(['Flur', 'Kopierraum', "O'Haras Büro", 'WC']);
});

test('what is read stays in its place, whatever is saved above it or searched for', async ({
  page,
  server,
}) => {
  const place = { objekt_id: 1000000, gebaeude: 1000000 };
  const rooms = Array.from({ length: 300 }, (_, i) => ({
    id: 1000100 + i,
    objekt_id: 1000000,
    geschoss: 1000000,
    bezeichnung: `Raum ${i + 100}`,
    tech_id: server.rows('vrk_categories').find(({ name }) => name === 'Flur')!.id,
  }));
  await openModule(page, 'DaRaumePage');
  await page.locator('object-choice .empty').waitFor();
  await addRows(page, {
    vrk_objekte: [{ id: 1000000, kurzname: 'Schule Neu', in_bearbeitung: 1 }],
    vrk_raumbuch_gebaeude: [{ id: 1000000, objekt_id: 1000000, bezeichnung: 'Altbau' }],
    vrk_raumbuch: [{ ...place, id: 1000000, bezeichnung: 'EG' }, ...rooms],
  });
  await choose(page, /^Objekt:/, 'Schule Neu');
  await page.getByRole('button', { name: 'Gebäude: Altbau' }).waitFor();
  await page.getByRole('button', { name: /^EG/ }).click();
  const list = page.locator('virtual-list');
  await list.getByText('Raum 100').waitFor();
  await list.evaluate((element) => (element.scrollTop = 9000));
  const read = list.getByText('Raum 260');
  await read.waitFor();
  const position = async () => (await read.boundingBox())?.y;
  const before = await position();

  await list.getByText('Raum 262').click();
  await page.getByLabel('Raumname').fill('Aula');
  await page.getByRole('button', { name: /^speichern$/i }).click();
  await page.getByText('Der Raum wurde aktualisiert!').waitFor();
  await page.getByRole('button', { name: 'zurück' }).click();
  expect(await position()).toBe(before);

  await page.getByRole('searchbox').fill('aula');
  await list.getByText('Aula').waitFor();
  await page.getByRole('searchbox').fill('');
  await expect.poll(position).toBe(before);
});
