import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { A } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { markSent } from '../../services/transfer/evaluations/sent-checks';
import { localChecks } from './qc-list-data';

const translate = { instant: (key: string) => key } as unknown as TranslateService;

it('lists the checks by name, each with its progress and with what can be done here', async () => {
  const db = testDatabase();
  const check = { objekt: 'Schule', typ: 'raum' };
  await insert(
    db,
    'vrk_raumbuch_quickcheck',
    { ...check, id: 1, bezeichnung: 'gamma', akt_id: 7, ctaf: 5, totf: 5, totu: 2 },
    { ...check, id: 2, bezeichnung: 'beta', akt_id: 8, appqc_id: 12, ctaf: 2, totf: 5 },
    { ...check, id: 3, bezeichnung: 'Alpha', typ: 'anlage', special: 1 },
    { ...check, id: A, bezeichnung: 'delta' },
  );
  // the other one has left the device, and its check can go up by itself
  await insert(db, 'vrk_aktivitaeten', { akt_id: 7, akt_name: 'Prüfung' });
  await db.querybatch([markSent('quickcheck', [{ altID: A, neuID: 50, neuGeschossID: 0 }])]);

  const rows = await localChecks(db, translate);
  const shown = rows.map(({ title, progress, ...row }) => [
    title,
    progress!.cls,
    { ticked: !row.fixed, opened: !row.closed, deleted: !row.closed && !row.online_id },
  ]);
  const all = { ticked: true, opened: true, deleted: true };
  expect(shown).toEqual([
    ['Alpha', 'rc', all],
    ['beta', 'yc', { ...all, deleted: false }],
    ['delta', 'rc', { ticked: true, opened: false, deleted: false }],
    ['gamma', 'gc', { ticked: false, opened: false, deleted: false }],
  ]);
  expect(rows[0].lines[1]).toMatchObject({ badge: 'S', icon: 'settings', text: 'ANLAGEN.unit' });
  expect(
    rows.slice(2).map(({ lines }) =>
      lines
        .map(({ text }) => text)
        .filter(Boolean)
        .at(-1),
    ),
  ).toEqual(['CHECK.LIST.sent', 'CHECK.LIST.ofactivity']);
});
