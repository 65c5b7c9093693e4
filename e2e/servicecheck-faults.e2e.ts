import type { Page } from 'playwright-core';

import { addRows, agree, openModule } from './device';
import { expect, test } from './setup';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

test('a package comes whole or not at all, and photos wait when the release of its check fails', async ({
  page,
  server,
}) => {
  await openModule(page, 'QsListePage');
  await button(page, 'Herunterladen').click();
  const found = page.locator('download-card');
  await found.getByRole('button', { name: 'Nutzerbefragung Kita' }).click();
  server.fail('downloadPakete', { kind: 'cutReply' });
  await button(page, 'Herunterladen (1)').click();
  await agree(page, 'Der Server ist nicht erreichbar');
  await button(page, 'Herunterladen (1)').click();
  await found.waitFor({ state: 'detached' });

  const checks = server.rows('vrk_audits');
  const { id: objekt_id } = checks.find(({ name }) => name === 'Nutzerbefragung Kita')!;
  const photo = { tp: 'fragenbilder', pfad: 'Tarvo/fragenbilder/a1', fname: 'a.jpg' };
  await addRows(page, { bilder_protokoll: [{ ...photo, objekt_id, lokalid: 5, onlineid: -1 }] });
  await page.getByRole('checkbox', { name: 'alle auswählen' }).click();
  server.fail('setAppNull', { kind: 'errorBefore' });
  await button(page, 'Hochladen (1)').click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await page.locator('ion-alert', { hasText: 'Unterschrift' }).getByText('nein').click();
  await agree(page, 'Fehler bei Entsperrung der Qualitätssicherungen');
  await page.getByText('keine Qualitätssicherung vorhanden').waitFor();
  expect(server.photos()).toEqual([]);

  await button(page, 'Hochladen: 1').click();
  await agree(page, 'Es gibt Bilder');
  await button(page, 'Hochladen: 1').waitFor({ state: 'detached' });
  expect(server.photos()).toMatchObject([{ kette: `fragenbilder_5_-1_${objekt_id}_0` }]);
});
