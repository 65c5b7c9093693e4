import { testDatabase } from '../../../testing/database';
import { insertMany, qb } from './statements';

it('keeps what was written', async () => {
  const db = testDatabase();
  await db.querybatch([insertMany('vrk_config', [{ key: 'a', value: 'b' }])]);
  const { rows } = await db.query(qb.selectFrom('vrk_config').selectAll());
  expect(rows).toEqual([{ key: 'a', value: 'b' }]);
});
