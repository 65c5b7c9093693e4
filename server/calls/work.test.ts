import assert from 'node:assert/strict';
import { after, it } from 'node:test';

import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import type { CallRequest } from './call.ts';
import { history } from './history.ts';
import { measures } from './measures.ts';
import { moduleRecords } from './module-records.ts';
import { testRequest } from './test-request.ts';

const store = new Store(':memory:', portfolio(1));
after(() => store.close());

const request = (data: CallRequest['data'], params = {}) => testRequest(store, data, params);

it('keeps what devices never got or send empty, and refuses what a colleague has', () => {
  const defects = store.rows('vrk_mangel');
  const assessed = defects.find(({ zb_id }) => zb_id)!;
  const locked = defects.find(({ bezeichnung }) => bezeichnung === 'Geländer wackelt')!;
  const mgl = [assessed, locked].map((row) => ({
    ...row,
    online_id: row.id,
    bezeichnung: 'Neu',
    zb_id: 0,
  }));
  const { ids } = moduleRecords.uploadmst(request({ mgl }));
  assert.deepEqual(ids, [{ altID: assessed.id, neuID: String(assessed.id) }]);
  const after = store.rows('vrk_mangel');
  const stored = (id: number) => after.find((row) => row.id === id)!;
  assert.deepEqual(stored(assessed.id), { ...assessed, bezeichnung: 'Neu' });
  assert.deepEqual(stored(locked.id), locked);

  const [measure] = store.rows('vrk_massnahmen');
  const { id, ...row } = measure!;
  const sent = { ...row, appmn_id: id, online_id: id, kommentar: '', kosten: '12,5' };
  measures.uploadmn(request({ mn: [sent] }));
  const { kommentar, kosten } = store.rows('vrk_massnahmen')[0]!;
  assert.deepEqual([kommentar, kosten], [measure!.kommentar, '12,5']);
});

it('writes a message under the name of whom the token names', () => {
  const params = { typ: 'ticket', target_id: '3', user_id: '5', message: 'Erledigt' };
  const { verlauf } = history.loadVerlauf(request({}, params));
  assert.deepEqual(
    verlauf?.map((entry) => [entry.user_id, entry.class]),
    [['1', 'from-me']],
  );
});
