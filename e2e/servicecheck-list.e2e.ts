import type { Page } from 'playwright-core';

import { addRows, agree, choose, downloadActivity, openModule, runSql, uploaded } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const rows = (page: Page, ...texts: string[]) =>
  texts.reduce((found, hasText) => found.filter({ hasText }), page.locator('list-card entry-row'));

test('a service check is made with all its parts, which open, are ticked together and deleted @phones', async ({
  page,
}) => {
  await openModule(page, 'QsListePage');
  await page.getByText('keine Qualitätssicherung vorhanden').waitFor();
  await runSql(page, 'UPDATE vrk_audittemplate SET fragenkatalog = 1');
  await button(page, 'Anlegen').click();
  const name = "Jahresprüfung 'Süd'";
  await page.getByLabel('Name', { exact: true }).fill(name);
  // on the way back what was entered is asked about
  await button(page, 'zurück').click();
  await page.locator('ion-alert').getByRole('button').first().click();
  await choose(page, /^Admin:/, 'Albrecht, Jonas');
  await choose(page, /^Objekt:/, 'Grundschule Lindenstraße');
  await choose(page, /^Template:/, 'Reinigung mit Fragebogen');
  await page.getByRole('switch', { name: 'Raumbewertung anlegen' }).click();
  expect(await page.getByRole('switch').count()).toBe(1);
  await choose(page, /^Template:/, 'Jahresprüfung Dienstleister');
  await page.getByRole('switch', { name: 'Technikbewertung anlegen' }).click();
  await page.getByText('Noch nötig: Variante').waitFor();
  await choose(page, /^Variante:/, 'Punkte: 5, Standard');
  await button(page, 'anlegen').last().dblclick();

  const opened = [
    ['Typ: Qualitätssicherung', name, 'QsMenuBewertungPage'],
    ['Typ: Qualitätssicherung', `Fragenkatalog: ${name}`, 'QsMenuFragenkatalogPage'],
    ['Technikbewertung', name, 'QsMenuTbewertungPage'],
    ['Raumbewertung', name, 'QsMenuRbewertungPage'],
  ];
  for (const [part, label, route] of opened) {
    await rows(page, name, part).getByRole('button', { name: label }).first().click();
    await page.waitForURL(`**/QsListePage/${route}`);
    await page.goto('/QsListePage');
  }

  // one of them lacks a photo, the other one belongs to an activity that is still here
  const texts = { cat_last: '[]', quest_last: '{}', quest_first: '{}', quest_hide: '[]' };
  const check = { ...texts, stufen: '[]', dupname: '[]', variant: '1', objekt_id: 1 };
  await addRows(page, {
    vrk_aktivitaeten: [{ akt_id: 9, akt_name: 'Monatsrundgang' }],
    vrk_audits: [
      { ...check, id: 7, name: 'Ohne Foto', online_id: 7 },
      { ...check, id: 8, name: 'Flure', akt_id: 9, online_id: 8 },
    ],
    vrk_audit_questions: [{ auditid: 7, questid: 1, fail: 1, bemerkung: '' }],
  });
  await rows(page, 'Ohne Foto', 'nicht vollständig beantwortet').waitFor();
  await rows(page, 'Flure', 'Monatsrundgang').waitFor();
  expect(await page.locator('list-card entry-row ion-checkbox').count()).toBe(3);
  await rows(page, name, 'Raumbewertung').getByRole('checkbox').click();
  await button(page, 'Hochladen (1)').waitFor();
  expect(await page.getByRole('checkbox', { name, checked: true }).count()).toBe(3);

  await rows(page, name, 'Raumbewertung').getByRole('button', { name: 'löschen' }).click();
  await agree(page, 'Möchten Sie die Qualitätssicherung löschen?');
  await expect.poll(() => page.locator('list-card entry-row').count()).toBe(2);
});

test('a package is taken over, and its checks go up again together, for one report', async ({
  page,
  server,
}) => {
  await openModule(page, 'QsListePage');
  await button(page, 'Herunterladen').click();
  await page
    .locator('download-card')
    .getByRole('button', { name: 'Jahresprüfung Rathaus' })
    .click();
  await button(page, 'Herunterladen (1)').click();
  await page.locator('download-card').waitFor({ state: 'detached' });
  await rows(page, 'Unterhaltsreinigung Rathaus', 'Technikbewertung').waitFor();
  await rows(page, 'Unterhaltsreinigung Rathaus', 'Raumbewertung').waitFor();
  await rows(page, 'Glasreinigung Rathaus').waitFor();

  await page.getByRole('checkbox', { name: 'alle auswählen' }).click();
  await button(page, 'Hochladen (2)').click();
  await agree(page, 'nicht alle Fragen vollständig beantwortet');
  await page.locator('ion-alert', { hasText: 'Unterschrift' }).getByText('nein').click();
  await uploaded(page, '2 Einträge sind hochgeladen.');
  await page.getByText('keine Qualitätssicherung vorhanden').waitFor();
  const asked = () => server.calls.map(({ call }) => call);
  await expect.poll(asked).toContain('generateQSAuswEmail');
});

test('the parts of an activity’s check open from the list of activities', async ({ page }) => {
  await downloadActivity(page, 'Grundschule Lindenstraße', 'Reinigungsfirma prüfen');
  const opened = [
    ['Qualitätssicherung', 'QsMenuBewertungPage'],
    ['Technikbewertung', 'QsMenuTbewertungPage'],
    ['Raumbewertung', 'QsMenuRbewertungPage'],
  ];
  for (const [part, route] of opened) {
    await page.locator('akt-row', { hasText: part }).getByRole('button').first().click();
    await page.waitForURL(`**/QsListePage/${route}`);
    await page.goto('/AktListePage');
  }
  await page.goto('/QsListePage');
  await rows(page, 'Gehört zur Aktivität „Reinigungsfirma prüfen“').first().waitFor();
  expect(await page.locator('list-card').getByRole('checkbox').count()).toBe(0);
});
