import type { Page } from 'playwright-core';

import type { TrialServer } from '../server/server.ts';
import type { Row } from '../src/app/services/db/schema';
import { addRows, openModule } from './device';

/** Opens the evaluation of a quick check of rooms that the device holds. */
export async function openQuickCheck(
  page: Page,
  server: TrialServer,
  given: Partial<Row<'vrk_raumbuch_quickcheck'>> = {},
): Promise<void> {
  const id = 1000000;
  const template = server.rows('vrk_audittemplate').find(({ name }) => name === 'Raumreinigung')!;
  const scale = server.rows('vrk_variants_stufen')[0];
  await openModule(page, 'RListePage');
  await page.locator('module-switch').first().waitFor();
  await addRows(page, {
    vrk_raumbuch_quickcheck: [
      {
        id,
        objekt_id: server.rows('vrk_raumbuch').find(({ geschoss }) => geschoss > 0)!.objekt_id,
        bezeichnung: 'Rundgang Reinigung',
        typ: 'raum',
        special: 1,
        cat_first: template.data ?? '',
        quest_first: template.quest_first ?? '',
        stufen: scale.stufen_value ?? '',
        ...given,
      },
    ],
    lokal_notes: [{ kind: 'quickcheck', record_id: id, note: 'opened' }],
  });
  const menu = given.special === 0 ? 'QcMenuNbewertungPage' : 'QcMenuSbewertungPage';
  await page.goto(`/QcListePage/${menu}`);
}
