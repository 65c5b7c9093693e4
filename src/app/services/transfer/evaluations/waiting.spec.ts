import { testDatabase } from '../../../../testing/database';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { type CheckRecord, CHECKS } from '../../evaluation/checks/checks';
import { waitingAmong } from './waiting';

it.each(Object.keys(CHECKS) as CheckRecord[])(
  'what was found in a new %s waits for it, unless the server has just named it',
  async (record) => {
    const db = testDatabase();
    const check = CHECKS[record];
    const { table, key, mangel, massnahmen } = check;
    await insert(db, table, { [key]: A }, { [key]: 7, online_id: 7 });
    // of a new one, of one from the server, and of one that was deleted here
    const named = [A, 7, B].map((evaluation, i) => ({ id: i + 1, evaluation }));
    for (const { id, evaluation } of named) {
      await insert(db, 'vrk_mangel', { id, [mangel]: evaluation });
      await insert(db, 'vrk_massnahmen', { id, aid: evaluation, mn_art: massnahmen[0] });
      if ('stoerung' in check) await insert(db, 'vrk_stoerung', { id, ref_id: evaluation });
    }
    const waiting = async (...args: Parameters<typeof waitingAmong>) =>
      (await db.query<{ id: number }>(waitingAmong(...args))).rows.map(({ id }) => id);
    const ids = [1, 2, 3];
    expect(await waiting('mangel', ids)).toEqual([1]);
    expect(await waiting('stoerungen', ids)).toEqual('stoerung' in check ? [1] : []);
    // a measure is nothing without its evaluation
    expect(await waiting('massnahmen', ids)).toEqual([1, 3]);
    expect(await waiting('mangel', ids, [{ altID: `${A}`, neuID: 9 }])).toEqual([]);
  },
);
