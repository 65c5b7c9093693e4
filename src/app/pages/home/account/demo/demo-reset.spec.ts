import { testDatabase } from '../../../../../testing/database';
import { insert } from '../../../../../testing/rows';
import { resetDBdemo } from './demo-reset';

it('deletes the checks of a demo, but not what new ones are made of', async () => {
  const db = testDatabase();
  const made = ['vrk_audittemplate', 'vrk_variants', 'vrk_variants_stufen'] as const;
  for (const table of [...made, 'vrk_audits'] as const) await insert(db, table, { id: 1 });
  await resetDBdemo(db);
  const count = `SELECT ${[...made, 'vrk_audits'].map((table) => `(SELECT count(*) FROM ${table}) AS ${table}`).join()}`;
  const { rows } = await db.query({ sql: count, parameters: [] });
  expect(Object.values(rows[0] as object)).toEqual([1, 1, 1, 0]);
});
