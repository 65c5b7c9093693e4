import type { Page } from 'playwright-core';

import {
  addRows,
  agree,
  choose,
  downloadActivity,
  goBack,
  openModule,
  photograph,
  takePhoto,
  uploaded,
} from './device';
import { showCode, turn } from './hardware';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const row = (page: Page, name: string) =>
  page.locator('akt-row').filter({ hasText: name }).locator('button').first();
const question = (page: Page, name: string) =>
  page.locator('task-question').filter({ hasText: name });
const yes = (page: Page, name: string) =>
  question(page, name).getByRole('button', { name: 'ja', exact: true });
const confirm = (page: Page) => page.locator('.confirm').getByRole('switch').click();
const confirmed = (page: Page) => page.getByText('Bestätigt', { exact: true }).waitFor();
const next = (page: Page, to: string | RegExp) => button(page, to).click();

/** Answers what must be answered about the element that is shown, in all categories. */
async function doElement(page: Page): Promise<void> {
  await yes(page, 'Ist alles sauber').click();
  await choose(page, /^Allgemeiner Zustand/, 'gut');
  await confirm(page);
  await agree(page, 'Es wurden nicht alle Aktivitäten durchgeführt');
  await confirmed(page);
  await next(page, 'weiter: Sicherheit');
  await yes(page, 'Schutzeinrichtungen').click();
  await confirm(page);
  await agree(page, 'Es wurden nicht alle Aktivitäten durchgeführt');
  await confirmed(page);
  await next(page, 'weiter: Abschluss');
  await question(page, 'Nummer der Prüfplakette').waitFor();
  await confirm(page);
  await agree(page, 'Es wurden nicht alle Aktivitäten durchgeführt');
  await confirmed(page);
}

test('a task is done without a network, signed on a phone that turns, and sent @phones', async ({
  page,
  server,
}) => {
  await downloadActivity(page, 'Kita Am Anger', 'Lager im Außendepot sichten');
  server.fail('*', { kind: 'cutRequest' }, Infinity);
  await row(page, 'Lager').click();
  await photograph(page, question(page, 'Ist alles sauber'));

  // a "no" wants its reason, and nothing of it is lost by a step back
  await question(page, 'Ist alles sauber').getByRole('button', { name: 'nein' }).click();
  await confirm(page);
  await agree(page, 'Pflichtfrage Allgemeiner Zustand');
  await goBack(page);
  await row(page, 'Lager').click();
  await page.getByText('Sie müssen eine Bemerkung eingeben').waitFor();
  await doElement(page);
  await page.reload();
  await confirmed(page);
  await goBack(page);
  const status = row(page, 'Lager').locator('.status');
  await expect.poll(() => status.innerText()).toBe('10/10/1');

  server.heal();
  await page.getByRole('checkbox', { name: 'Lager' }).click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Aktivität(en) hochladen?');
  // who taps the last button out of habit signs
  await agree(page, 'Möchten Sie eine Unterschrift hinzufügen?');
  const surface = page.locator('canvas');
  const accept = button(page, 'übernehmen');
  await surface.tap();
  await expect.poll(() => accept.isEnabled()).toBe(true);
  const old = await surface.elementHandle();
  await turn(page);
  await old!.waitForElementState('hidden');
  await surface.tap();
  await accept.click();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('Keine einmaligen Aktivitäten').waitFor();
  expect(server.photos()).toHaveLength(1);
  expect(
    server.rows('vrk_tx_questions').filter(({ txq_value }) => txq_value === 'ja'),
  ).toHaveLength(2);
});

test('a tour is done in its order, and stays until the server has named all of it', async ({
  page,
  server,
}) => {
  await downloadActivity(page, 'Rathaus Bahnhofstraße', 'Schließrunde Rathaus');
  await page.getByText('Schließrunde Rathaus').click();
  await row(page, 'Eingang abschließen').click();
  await agree(page, 'Zuerst ist eine andere Aktivität');
  await row(page, 'Keller abschließen').click();
  await doElement(page);
  await next(page, 'weiter: U.02 Lüftungszentrale');
  await next(page, 'zurück: Sichtprüfung');
  await doElement(page);
  await goBack(page);
  await row(page, 'Eingang abschließen').click();
  await yes(page, 'Ist alles sauber').waitFor();
  await goBack(page);

  await page.getByRole('checkbox', { name: 'Schließrunde Rathaus' }).click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Begründung');
  await page.getByLabel('Begründung').fill('Besprechung bis Mitternacht');
  const send = async (signed: string) => {
    await button(page, 'Hochladen (1)').click();
    await agree(page, 'als ausgeführt: Eingang abschließen, Besprechungsraum abschließen');
    await page.getByRole('alertdialog').getByRole('button', { name: signed }).click();
  };
  // the server has it then, but nobody here knows
  server.fail('uploadAKT', { kind: 'cutReply' });
  await send('nein');
  await agree(page, /./);
  await row(page, 'Keller abschließen').waitFor();
  await send('nein');
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await page.getByText('Keine periodischen Aktivitäten').waitFor();
  expect(server.rows('vrk_aktrm')[0].rma_begr).toBe('Besprechung bis Mitternacht');
});

test('what the server leaves out goes only when it is ticked, whatever is tapped in haste', async ({
  page,
  server,
}) => {
  await downloadActivity(page, 'Kita Am Anger', 'Lager im Außendepot sichten');
  await page.getByRole('checkbox', { name: 'Lager' }).click();
  const send = async () => {
    server.fail('uploadAKT', { kind: 'omits' });
    await button(page, 'Hochladen (1)').click();
    await agree(page, 'gilt aber mit dem Hochladen als ausgeführt: Lager im Außendepot sichten');
    await page.getByRole('alertdialog').getByRole('button', { name: 'nein' }).click();
    await agree(page, 'Der Server hat das nicht angenommen');
  };
  await send();
  await agree(page, 'kreuzen Sie es an');
  await row(page, 'Lager').waitFor();
  await send();
  await page
    .locator('ion-alert')
    .getByRole('checkbox', { name: /^Aktivität Lager/ })
    .click();
  await agree(page, 'kreuzen Sie es an');
  await page.getByText('Keine einmaligen Aktivitäten').waitFor();
});

test('answer and photo are there again when the app ends in the camera', async ({ page }) => {
  await downloadActivity(page, 'Kita Am Anger', 'Lager im Außendepot sichten');
  await row(page, 'Lager').click();
  await yes(page, 'Ist alles sauber').click();
  await takePhoto(page, question(page, 'Ist alles sauber'));
  // nothing covers the dialog any more
  await button(page, 'Foto aufnehmen').click({ trial: true });
  await page.reload();
  await question(page, 'Ist alles sauber').getByText('1', { exact: true }).waitFor();
  expect(await yes(page, 'Ist alles sauber').getAttribute('aria-pressed')).toBe('true');
});

test('answers belong to the element that is shown, however long the next one takes', async ({
  page,
}) => {
  // the database answers as slowly as on an old phone that is doing something else
  await page.addInitScript(() => {
    const send = Worker.prototype.postMessage;
    Worker.prototype.postMessage = function (...message: unknown[]) {
      const wait = Number(sessionStorage.getItem('wait'));
      setTimeout(() => send.apply(this, message as never), wait);
    };
  });
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Wartung Haustechnik');
  await row(page, 'Wartung Haustechnik').click();
  await yes(page, 'Ist alles sauber').waitFor();
  await page.evaluate(() => sessionStorage.setItem('wait', '200'));
  const answer = async () => {
    await yes(page, 'Ist alles sauber').click();
    await choose(page, /^Allgemeiner Zustand/, 'gut');
    await confirm(page);
    await agree(page, 'Es wurden nicht alle Aktivitäten durchgeführt');
  };
  const bar = page.locator('step-bar.element');
  const forward = bar.getByRole('button', { name: /^weiter/ });
  await answer();
  // while the answers are still being stored, and while the next element still loads
  await forward.click();
  await bar.getByText('2/6').waitFor();
  await forward.click();
  await bar.getByText('3/6').waitFor();
  await answer();
  await confirmed(page);

  await button(page, 'Anlagen').click();
  const markers = page.locator('task-menu button .marker');
  const colours = () => markers.evaluateAll((all) => all.map(({ classList }) => classList[1]));
  await expect.poll(colours).toEqual(['yc', 'rc', 'yc', 'rc', 'rc', 'rc']);

  // the menu keeps what was searched for
  const search = page.locator('task-menu').getByRole('searchbox');
  await search.fill('Heizkessel');
  await page.touchscreen.tap(20, 400);
  await page.locator('aside[inert]').waitFor({ state: 'attached' });
  await button(page, 'Anlagen').click();
  expect(await search.inputValue()).toBe('Heizkessel');
});

test('the menu opens at the element in hand, also at the end of its list', async ({ page }) => {
  await page.setViewportSize({ width: 700, height: 320 });
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Wartung Haustechnik');
  await row(page, 'Wartung Haustechnik').click();
  const bar = page.locator('step-bar.element');
  for (let i = 2; i <= 6; i++) {
    await bar.getByRole('button', { name: /^weiter/ }).click();
    await bar.getByText(`${i}/6`).waitFor();
  }
  await button(page, 'Anlagen').click();
  const bottom = async () => {
    const { y, height } = (await page.locator('task-menu .current').boundingBox())!;
    return y + height;
  };
  await expect.poll(bottom).toBeLessThan(320);
});

test('half a task waits as it is at the installation whose code was scanned', async ({
  page,
  server,
}) => {
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Wartung Haustechnik');
  await page.goto('/AnListePage');
  const { barcode, name } = server.rows('vrk_anlagen')[1];
  await showCode(page, barcode!);
  await button(page, 'Scannen').click();
  await page.getByRole('heading', { name: name! }).waitFor();
  await button(page, /Wartung Haustechnik/).click();
  const shown = page.locator('step-bar.element').getByText(name!);
  await shown.waitFor();
  const pressed = () => yes(page, 'Ist alles sauber').getAttribute('aria-pressed');
  await yes(page, 'Ist alles sauber').click();
  await choose(page, /^Allgemeiner Zustand/, 'gut');
  await page.reload();
  await shown.waitFor();
  await expect.poll(pressed).toBe('true');
  // a phone starts anew at the menu
  await page.goto('/AktListePage');
  await row(page, 'Wartung Haustechnik').click();
  await shown.waitFor();

  // no way out asks, and a number field keeps whatever was typed
  const toNumbers = async () => {
    await next(page, 'weiter: Betrieb');
    await next(page, 'weiter: Messwerte');
  };
  await toNumbers();
  const number = question(page, 'Temperatur').getByRole('textbox');
  await number.fill('55/40');
  await next(page, 'zurück: Sichtprüfung');
  await expect.poll(pressed).toBe('true');
  await toNumbers();
  await expect.poll(() => number.inputValue()).toBe('55/40');
  await page.locator('.confirm').getByRole('switch', { checked: false }).waitFor();
  await goBack(page);
  await row(page, 'Wartung Haustechnik').click();
  await page.locator('step-bar.element').getByText('1/6').waitFor();
});

test('only the upload under way says how it ended, and which photos stay', async ({
  page,
  server,
}) => {
  await downloadActivity(page, 'Kita Am Anger', 'Lager im Außendepot sichten');
  const left = { tp: 'txbilder', pfad: 'Tarvo/txbilder/tx5', fname: 'alt.jpg', tosend: 1 };
  await addRows(page, { bilder_protokoll: [left] });
  await row(page, 'Lager').click();
  await photograph(page, question(page, 'Ist alles sauber'));
  await goBack(page);
  await page.getByRole('checkbox', { name: 'Lager' }).click();
  await button(page, 'Hochladen (1)').click();
  await agree(page, 'Möchten Sie die Aktivität(en) hochladen?');
  server.fail('uploadAKT', { kind: 'slow', ms: 6000 });
  // the overlay comes and goes once before, while the line is tried
  const sent = page.waitForRequest(/uploadAKT/);
  await page.getByRole('alertdialog').getByRole('button', { name: 'nein' }).click();
  await sent;
  const progress = page.locator('app-wait-overlay .progressclass');
  const close = async () => {
    await progress.waitFor();
    await page.touchscreen.tap(195, 40);
    await progress.waitFor({ state: 'detached' });
  };
  await close();
  await button(page, 'hochladen: 1').click();
  await close();
  await agree(page, /^(?!.*erfolgreich).*1 Eintrag ist hochgeladen.*Nicht alle Fotos/);
  expect(await page.getByRole('status').filter({ hasText: 'hochgeladen' }).count()).toBe(0);
});

test('an activity that waits at an installation is taken over and opens', async ({
  page,
  server,
}) => {
  await openModule(page, 'AnListePage');
  await showCode(page, server.rows('vrk_anlagen')[0].barcode!);
  await button(page, 'Scannen').click();
  await button(page, 'Aktivitäten herunterladen').click();
  await yes(page, 'Ist alles sauber').waitFor();
  await goBack(page);
  await row(page, 'Sichtprüfung und Reinigung').waitFor();
});
