import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server.ts';
import type { Row } from '../src/app/services/db/schema';
import { addRows, openModule } from './device';

type Assessment = Row<'vrk_zustandsbewertung'>;

/** Opens the evaluation of one of the server's condition assessments, which the device holds then. */
export async function openAssessment(
  page: Page,
  server: TrialServer,
  name: string,
  given: Partial<Assessment> = {},
): Promise<void> {
  await openModule(page, 'RListePage');
  await page.locator('module-switch').first().waitFor();
  const { zb_id } = await addAssessment(page, server, name, given);
  await addRows(page, {
    lokal_notes: [{ kind: 'zustandsbewertung', record_id: zb_id, note: 'opened' }],
  });
  await page.goto('/ZbListePage/ZbMenuNbewertungPage');
}

/** Puts one of the server's condition assessments on the device, with its elements and answers. */
export async function addAssessment(
  page: Page,
  server: TrialServer,
  name: string,
  given: Partial<Assessment> = {},
): Promise<Assessment> {
  const found = server
    .rows('vrk_zustandsbewertung')
    .find(({ zb_bezeichnung }) => zb_bezeichnung === name)!;
  const own = ({ zb_id }: { zb_id: number }) => zb_id === found.zb_id;
  const elements = server.rows('vrk_zustandsbewertung_detail').filter(own);
  const ids = elements.map(({ raum_id, anlage_id }) => raum_id || anlage_id).filter(Boolean);
  const assessment = { ...found, elemente: JSON.stringify(ids.map(String)), ...given };
  await addRows(page, {
    vrk_zustandsbewertung: [assessment],
    vrk_zustandsbewertung_detail: elements,
    vrk_zustandsbewertung_questions: server.rows('vrk_zustandsbewertung_questions').filter(own),
  });
  return assessment;
}
