import type { TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { DbService } from '../../services/db/db.service';
import { loadActivities } from '../akt/akt-items';
import { isGeneralDone } from './general-part';
import { localChecks } from './qs-list-data';

let db: DbService;
beforeEach(async () => {
  db = testDatabase();
  await insert(db, 'vrk_categories', { id: 30, level: 3, name: 'Personal' });
  await insert(db, 'vrk_questions', { id: 5, ref: 30 }, { id: 6, ref: 30 });
});

const asked = {
  cat_last: '[{"id":30,"level":3,"fragen":2}]',
  quest_last: '{"1":[{"id":5},{"id":6}]}',
};

it('asks the general evaluation itself, not the count that the questionnaire left', async () => {
  await insert(db, 'vrk_audits', { id: 8, ...asked, cta: 4, total: 4 });
  await insert(db, 'vrk_audit_questions', { auditid: 8, questid: 5, punkte: 2 });
  expect(await isGeneralDone(db, 8)).toBe(false);
  await insert(db, 'vrk_audit_questions', { auditid: 8, questid: 6, punkte: 2 });
  expect(await isGeneralDone(db, 8)).toBe(true);
});

it.each([
  ['nothing is relevant', [5, 6], 'gc'],
  ['nothing was counted yet', [5], 'rc'],
])('lists show a check without anything to answer, when %s', async (_, irrelevant, cls) => {
  await insert(db, 'vrk_aktivitaeten', { akt_id: 1, akt_reftyp: 'qs', akt_ref: 8 });
  await insert(db, 'vrk_audits', { id: 8, ...asked });
  const marks = irrelevant.map((questid) => ({ auditid: 8, questid, nichtrelevant: 1 }));
  await insert(db, 'vrk_audit_questions', ...marks.map((mark) => ({ ...mark, punkte: -1 })));
  const translate = { instant: (key: string) => key } as unknown as TranslateService;
  const [check] = await localChecks(db, translate);
  const [activity] = (await loadActivities(db)).AKTs;
  expect([check.progress!.cls, activity.cls]).toEqual([cls, cls]);
});
