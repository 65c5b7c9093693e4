import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { isGeneralDone } from './general-part';

it('asks the general evaluation itself, not the count that the questionnaire left', async () => {
  const db = testDatabase();
  await insert(db, 'vrk_categories', { id: 30, level: 3, name: 'Personal' });
  await insert(db, 'vrk_questions', { id: 5, ref: 30 });
  await insert(db, 'vrk_audits', {
    id: 8,
    cat_last: '[{"id":30,"level":3,"fragen":1}]',
    quest_last: '{"1":[{"id":5}]}',
    cta: 4,
    total: 4,
  });
  expect(await isGeneralDone(db, 8)).toBe(false);
  await insert(db, 'vrk_audit_questions', { auditid: 8, questid: 5, punkte: 2 });
  expect(await isGeneralDone(db, 8)).toBe(true);
});
