import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { markSent } from '../../services/transfer/evaluations/sent-checks';
import { loadActivities } from './akt-items';
import { uploadQuestion } from './upload-question';

const translate = {
  instant: (key: string, { names } = { names: '' }) => key.split('.').at(-1) + names,
} as unknown as TranslateService;

it('names what would go up unfinished, and what lacks a photo or remark', async () => {
  const db = testDatabase();
  const done = '{"qsarray":{"qs":[1,1],"rb":[1,1]}}';
  const activity = (akt_id: number, akt_reftyp: string, akt_ref: number, akt_name: string) => ({
    ...{ akt_id, akt_reftyp, akt_ref, akt_name, akt_taetigkeitdata: done },
    akt_status: akt_reftyp === 'tk' ? 1 : 2,
  });
  await insert(
    db,
    'vrk_aktivitaeten',
    activity(1, 'qs', 7, 'Flure'),
    activity(2, 'qs', 8, 'Küche'),
    activity(3, 'qs', 9, 'Hof'),
    // its quick check has the number of a service check
    activity(4, 'qc', 7, 'Lüftung'),
    activity(5, 'tk', 7, 'Filter'),
  );
  await insert(db, 'vrk_audits', { id: 7 }, { id: 8 }, { id: 9 });
  await insert(db, 'vrk_raumbuch_bewertung', { audit_id: 7, totf: 4, totu: 2 });
  const lacks = (auditid: number) => ({ auditid, fail: 1, bemerkung: '' });
  await insert(db, 'vrk_audit_questions', lacks(7), lacks(8));
  await db.querybatch([markSent('servicecheck', [{ altID: 8, neuID: 50 }])]);

  const { AKTs } = await loadActivities(db);
  const question = (akts: number[]) =>
    uploadQuestion(
      db,
      translate,
      AKTs.filter(({ id }) => akts.includes(id)),
    );
  expect(await question([1, 2, 3, 4, 5])).toBe(
    'message2<br><br>unfinishedFilter<br><br>lacks: Flure',
  );
  expect(await question([2, 3, 4])).toBe('message2');
});
