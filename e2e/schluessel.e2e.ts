import type { Page } from 'playwright-core';

import { colleague } from './colleague';
import { agree, choose, openModule } from './device';
import { showCode } from './hardware';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const rowOf = (page: Page, name: string) => page.locator('entry-row', { hasText: name });
const save = (page: Page) => button(page, 'speichern').click();

/** Holders are chosen with one tap. */
async function takeHolder(page: Page, field: RegExp, name: string): Promise<void> {
  await button(page, field).click();
  await page.locator('such-liste').getByText(name, { exact: true }).click();
  await page.locator('such-liste').waitFor({ state: 'detached' });
}

async function sign(page: Page, name: string): Promise<void> {
  await button(page, `unterschreiben: ${name}`).click();
  await page.locator('canvas').tap({ position: { x: 100, y: 80 } });
  await button(page, 'übernehmen').click();
  await page.getByAltText(`Unterschrift von ${name}`).waitFor();
}

test('a key is given out with both signatures, also after a refusal and a lost answer @phones', async ({
  page,
  server,
}) => {
  await openModule(page, 'ScListePage');
  await page.getByText('Ausgabe', { exact: true }).click();
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await button(page, 'Suchen').click();

  await rowOf(page, 'vorgemerkt').click();
  await takeHolder(page, /^Empfänger:/, "O'Brien, Sean");
  await save(page);
  await agree(page, 'Der Schlüssel ist für');
  expect(server.keyMoves()).toEqual([]);
  await button(page, /^Empfänger: O'Brien, Sean/).waitFor();
  await button(page, 'zurück').click();
  await agree(page, 'verwerfen');

  await rowOf(page, 'Haupteingang').click();
  await takeHolder(page, /^Empfänger:/, 'Morgenstern, Ida');
  await sign(page, 'Krause, Martina');
  await sign(page, 'Morgenstern, Ida');
  server.fail('saveAusgabe', { kind: 'errorAfter' });
  await save(page);
  await agree(page, 'vielleicht trotzdem schon ausgegeben');
  await save(page);
  const question = page.locator('ion-alert', { hasText: 'ausgegeben: Morgenstern, Ida (1)' });
  await question.getByRole('button', { name: 'abbrechen' }).click();
  await question.waitFor({ state: 'detached' });
  await page.getByAltText('Unterschrift von Morgenstern, Ida').waitFor();
  expect(server.keyMoves()).toHaveLength(1);

  await save(page);
  await agree(page, 'So steht es jetzt auf dem Server');
  await page.getByText('Ausgegeben: Haupteingang').waitFor();
  const moves = server.keyMoves();
  expect(moves).toHaveLength(2);
  const signature = expect.stringMatching(/^data:image\/png/);
  expect(moves[1].form).toMatchObject({ ausgabe_an: 'x_2', us1: signature, us2: signature });
});

test('what a colleague took back meanwhile is chosen anew, with the signatures as they were', async ({
  page,
  server,
}) => {
  await openModule(page, 'ScListePage');
  await page.getByText('Rückgabe', { exact: true }).click();
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await button(page, 'Suchen').click();
  await rowOf(page, 'Haupteingang').click();
  await choose(page, /^Neuer Status:/, 'hinterlegt');
  await sign(page, 'Krause, Martina');
  await page.getByLabel('Kommentar').fill('Anhänger fehlt');

  const { id } = (
    server.rows('server_keys' as never) as { id: number; bezeichnung: string }[]
  ).find(({ bezeichnung }) => bezeichnung === 'Haupteingang')!;
  const back = {
    schluesseln: id,
    bund: 0,
    rueckgabe_id: id,
    rueckgabe_anzahl: 1,
    rueckgabe_terminrueckgabe: '2027-01-01 10:00:00',
    rueckgabe_neuerstatus: 1,
    rueckgabe_von: 'i_3',
    rueckgabe_an: 1,
    rueckgabe_quelle: '2_2_1',
  };
  const call = await colleague(server);
  await call('saveRueckgabe', {
    form_data: back,
    form_data2: { rueckgabe_schluesseln_val: id, rueckgabe_bund_val: 0 },
  }).catch(() => 'the answer is empty');

  await save(page);
  await agree(page, 'inzwischen etwas zurückgekommen');
  await page.getByText(/^Noch nötig: Rückgabe/).waitFor();
  await page.getByAltText('Unterschrift von Krause, Martina').waitFor();
  await choose(page, /^Rückgabe von/, "ausgegeben: O'Brien, Sean (2)");
  await choose(page, /^Neuer Status:/, 'hinterlegt');
  await save(page);
  await page.getByText('Zurückgegeben: Haupteingang').waitFor();
  expect(server.keyMoves()[1].form).toMatchObject({
    rueckgabe_anmerkung: 'Anhänger fehlt',
    rueckgabe_von: 'x_3',
    rueckgabe_quelle: expect.stringMatching(/_2_2$/),
    us1: expect.stringMatching(/^data:image\/png/),
  });
});

test('a scanned bundle comes back, and somebody new gets a key', async ({ page, server }) => {
  const codeOf = (name: string) =>
    (server.rows('server_keys' as never) as { bezeichnung: string; barcode: string }[]).find(
      ({ bezeichnung }) => bezeichnung === name,
    )!.barcode;
  await openModule(page, 'ScListePage');
  await page.getByText('Rückgabe', { exact: true }).click();
  await showCode(page, codeOf('Bund Reinigung'));
  await button(page, 'Scannen').click();
  await choose(page, /^Neuer Status:/, 'hinterlegt');
  await save(page);
  await page.getByText('Zurückgegeben: Bund Reinigung').waitFor();
  await rowOf(page, 'Bund Winterdienst').waitFor();

  await button(page, 'Suche ändern').click();
  await page.getByText('Ausgabe', { exact: true }).click();
  await showCode(page, codeOf('Heizungskeller'));
  await button(page, 'Scannen').click();
  await agree(page, 'Von „Heizungskeller“ ist gerade nichts zum Ausgeben da');
  await button(page, 'Suchen').click();
  await rowOf(page, 'Bund Hausmeister').click();
  await button(page, 'Benutzer anlegen').click();
  const dialog = page.locator('app-new-holder');
  const enter = (field: string, value: string) =>
    dialog.getByRole('textbox', { name: field, exact: true }).fill(value);
  const add = () => dialog.getByRole('button', { name: 'anlegen' }).click();
  await enter('Benutzer', 'wiegand');
  await enter('Name', 'Wiegand');
  await enter('Vorname', 'Paula');
  await enter('E-Mail', 'paula@wiegand.example');
  await add();
  await agree(page, 'gibt es schon');
  await enter('Benutzer', 'paula');
  await add();
  await button(page, 'Empfänger: Wiegand Paula').waitFor();

  // the server knows him, though it didn't say so
  await button(page, 'Benutzer anlegen').click();
  for (const field of ['Benutzer', 'Name', 'Vorname', 'E-Mail']) await enter(field, 'neu');
  server.fail('addNutzer', { kind: 'errorAfter' });
  await add();
  await agree(page, 'Interner Fehler');
  await dialog.getByRole('button', { name: 'zurück' }).click();
  await agree(page, 'verwerfen');
  await takeHolder(page, /^Empfänger:/, 'neu, neu');
  await save(page);
  await page.getByText('Ausgegeben: Bund Hausmeister').waitFor();
  expect(server.keyMoves().map(({ call }) => call)).toEqual(['saveRueckgabe', 'saveAusgabe']);
});
