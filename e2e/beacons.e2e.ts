import { colleague } from './colleague';
import { agree, choose, hide, openModule, signedIn, uploaded } from './device';
import { beaconsAround } from './hardware';
import { expect, onPhone, test } from './setup';

const BOILER = { uuid: 'C2A9F3D4-0B6E-4C1F-9D57-1E8B40A6F3C5', major: 10, minor: 1 };
const GYM = { uuid: '0E5F7C22-9A41-4D38-B6C3-7F1D2E9084AB', major: 1, minor: 1 };
const KITCHEN = { uuid: 'B7D1A0E4-52C8-4F0B-8E1D-93A64C2F7A10', major: 3, minor: 1 };

/** After this time without a sign a location counts as left; Android remembers its beacon for half of it. */
const GONE = 23_000;

test('shows what there is to do at the locations in range, and only there @phones', async ({
  page,
  server,
}) => {
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await signedIn(page);
  await page.clock.install();
  await page.goto('/');
  await page.getByRole('tab', { name: 'Meldungen' }).click();
  await page.getByText('keine Aktivitäten in diesem Bereich').waitFor();

  // its reply comes when the user has gone on to other locations
  server.fail('checkAKTstandort', { kind: 'slow', ms: 1000 });
  const asked = page.waitForRequest(/checkAKTstandort/);
  await beaconsAround(page, BOILER);
  await asked;
  await beaconsAround(page);
  await page.clock.runFor(GONE);
  await beaconsAround(page, GYM, KITCHEN);
  await button(/Turnhalle/).waitFor();
  await button(/Küche/).waitFor();
  await page.waitForTimeout(1000);
  const number = page.locator('ion-tab-bar ion-badge');
  expect(await number.innerText()).toBe('3');
  expect(await button(/Heizungskeller/).count()).toBe(0);

  await button(/Turnhalle/).click();
  await button('Information: Leitern und Geräte prüfen').click();
  await page.locator('app-popuphelper').getByText('Aufgabe').waitFor();
  await button('OK').click();
  await button(/Küche/).click();
  await page.getByText('Wochenkontrolle Kita').click();
  await page.getByText('Leitern und Geräte prüfen').click();
  const { akt_id } = server
    .rows('vrk_aktivitaeten')
    .find(({ akt_name }) => akt_name === 'Leitern und Geräte prüfen')!;
  await (
    await colleague(server)
  )('blockMstIds', { data1: [akt_id] }, '&typ=akt');
  await button('Herunterladen (2)').click();
  // the question that follows doesn't cover it
  await agree(page, 'jemand anders es gerade bearbeitet: Leitern und Geräte prüfen');
  await page.getByText('Möchten Sie die Aktivitätenliste öffnen?').waitFor();
  await button('nein').click();
  await page.getByText('Küche ansehen').waitFor();

  await beaconsAround(page);
  await page.clock.runFor(GONE);
  await number.waitFor({ state: 'detached' });
  await page.getByText('keine Aktivitäten in diesem Bereich').waitFor();
});

test('hears of them in a module too where the system has loaded the page anew @phones', async ({
  page,
}) => {
  await signedIn(page);
  await page.goto('/MstStoPage');
  const asked = page.waitForRequest(/checkAKTstandort/);
  await page.getByRole('button', { name: 'Spracheingabe' }).waitFor();
  await beaconsAround(page, GYM);
  await asked;
});

test('what was done and sent is nothing to do nearby any more @phones', async ({ page }) => {
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await openModule(page, 'AktListePage');
  await beaconsAround(page, GYM);
  const bell = button(/Meldungen$/);
  await bell.getByText('2', { exact: true }).waitFor();
  await button('Herunterladen').click();
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await button('Suchen').click();
  await page.getByRole('checkbox', { name: 'Leitern und Geräte prüfen' }).click();
  await button('Herunterladen (1)').click();
  await page.locator('download-card').waitFor({ state: 'detached' });
  await page.getByRole('checkbox', { name: 'Leitern' }).click();
  await button('Hochladen (1)').click();
  await agree(page, 'als ausgeführt');
  await page.getByRole('alertdialog').getByRole('button', { name: 'nein' }).click();
  await uploaded(page, '1 Eintrag ist hochgeladen.');
  await bell.getByText('1', { exact: true }).waitFor();
  await bell.click();
  await button(/Turnhalle/).click();
  expect(await page.getByText('Leitern und Geräte prüfen').count()).toBe(0);
});

test.skipIf(!onPhone)(
  'a hidden phone tells of them once, and silently @phones',
  async ({ page, phone }) => {
    await signedIn(page);
    await hide(page);
    const asked = page.waitForRequest(/checkAKTstandort/);
    await beaconsAround(page, GYM);
    await asked;
    const title = 'Achtung! Es gibt Aktivitäten in der Nähe!';
    await expect.poll(() => phone!.notices).toEqual([{ title, sounds: false }]);
  },
);
