import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server.ts';
import type { Row } from '../src/app/services/db/schema';
import { addRows, openModule } from './device';

/** Opens a part of a service check that a new device holds as the server has it. */
export async function openServiceCheck(
  page: Page,
  server: TrialServer,
  name: string,
  part: 'QsMenuBewertungPage' | 'QsMenuFragenkatalogPage',
  given: Partial<Row<'vrk_audits'>> = {},
): Promise<void> {
  const check = server.rows('vrk_audits').find((each) => each.name === name)!;
  const { id } = check;
  await openModule(page, 'RListePage');
  await page.locator('module-switch').first().waitFor();
  await addRows(page, {
    vrk_audits: [{ ...check, ...given }],
    vrk_audit_questions: server.rows('vrk_audit_questions').filter(({ auditid }) => auditid === id),
    vrk_audit_questionsfk: server
      .rows('vrk_audit_questionsfk')
      .filter(({ auditid }) => auditid === id),
    vrk_audit_questions_dup_cat: server
      .rows('vrk_audit_questions_dup_cat')
      .filter(({ aid }) => aid === id),
    vrk_audit_questions_dup: server.rows('vrk_audit_questions_dup').filter(({ aid }) => aid === id),
  });
  await page.evaluate((aid) => localStorage.setItem('CapacitorStorage.aid', `${aid}`), id);
  await page.goto(`/QsListePage/${part}`);
}
