import { beforeEach } from 'vitest';

import { openModule } from './device';
import { holdNear, useReader } from './hardware';
import { expect, onPhone, test } from './setup';

beforeEach(({ skip }) => skip(onPhone, 'the reader stands in for browsers alone'));

test('equipment is found by its tag, and a new item gets a free one', async ({ page, server }) => {
  const beamer = server.rows('vrk_equipment').find((row) => row.bezeichnung === 'Beamer')!;
  const rows = page.locator('tag-search-card entry-row');
  await useReader(page);
  await openModule(page, 'EqListePage');
  await page.getByRole('button', { name: 'RFID' }).click();
  await holdNear(page, beamer.rfid!, 'E2FREI');
  await page.getByRole('button', { name: 'Equipment anlegen: E2FREI' }).click();

  const form = page.locator('app-eq-edit');
  await form.getByText('E2FREI').waitFor();
  await form.getByLabel('Bezeichnung').fill('Bohrer');
  await form.getByRole('button', { name: 'anlegen' }).click();
  await form.getByText('Das neue Equipment wurde angelegt').waitFor();
  await form.getByRole('button', { name: 'zurück' }).click();
  await expect.poll(() => rows.locator('strong').allInnerTexts()).toEqual(['Beamer', 'Bohrer']);
});
