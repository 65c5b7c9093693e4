import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { A, B } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { markSent } from '../../services/transfer/evaluations/sent-checks';
import { localAssessments } from './zb-list-data';

const translate = { instant: (key: string) => key } as unknown as TranslateService;

it('lists all assessments by name, whatever else is on the device, with what can be done here', async () => {
  const db = testDatabase();
  // its object isn't here
  const assessment = { objekt: 'Schule', objekt_id: 4 };
  const activity = { akt_id: 7 };
  await insert(db, 'vrk_aktivitaeten', activity);
  await insert(
    db,
    'vrk_zustandsbewertung',
    {
      ...assessment,
      ...activity,
      zb_id: 1,
      online_id: 1,
      zb_bezeichnung: 'beta',
      ctaf: 5,
      totf: 5,
    },
    { ...assessment, zb_id: A, zb_bezeichnung: 'Alpha', zb_typ: 'gebaeude', ctaf: 2, totf: 5 },
    { ...assessment, zb_id: B, zb_bezeichnung: 'gamma', zb_typ: 'anlage', totu: 3 },
  );
  await db.querybatch([markSent('zustandsbewertung', [{ altID: B, neuID: 50, neuGeschossID: 0 }])]);

  const rows = await localAssessments(db, translate);
  const shown = rows.map(({ title, progress, lines, closed, online_id }) => ({
    title,
    cls: progress!.cls,
    lines: lines.map(({ text }) => text),
    opened: !closed,
    deleted: !closed && !online_id,
  }));
  expect(shown).toEqual([
    {
      title: 'Alpha',
      cls: 'yc',
      lines: ['Schule', 'GENERAL.FM.building'],
      opened: true,
      deleted: true,
    },
    {
      title: 'beta',
      cls: 'gc',
      lines: ['Schule', 'GENERAL.FM.object'],
      opened: true,
      deleted: false,
    },
    {
      title: 'gamma',
      cls: 'rc',
      lines: ['Schule', 'ANLAGEN.unit', 'CHECK.LIST.sent'],
      opened: false,
      deleted: false,
    },
  ]);
  expect(rows.some(({ fixed }) => fixed)).toBe(false);
});
