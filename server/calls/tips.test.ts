import assert from 'node:assert/strict';
import { after, it } from 'node:test';

import { ACCOUNTS } from '../accounts.ts';
import { portfolio } from '../portfolio/portfolio.ts';
import { Store } from '../store.ts';
import { BadRequest, RawReply } from './call.ts';
import { tips } from './tips.ts';

const store = new Store(':memory:', portfolio(1));
after(() => store.close());

function getFile(id: unknown, pos: number): RawReply {
  const params = new URLSearchParams({ id: String(id), pos: String(pos) });
  const [account] = ACCOUNTS;
  const request = { store, account: account!, params, data: {}, file: undefined, note() {} };
  return tips.getFile(request) as RawReply;
}

it('gives the file at the asked place of a tip, with its media type', () => {
  const rows = store.rows('vrk_questions_tipps');
  const { id } = rows.find(({ files }) => files !== 'null')!;
  const start = ({ type, content }: RawReply) => [
    type,
    Buffer.from(content).toString('latin1', 1, 4),
  ];
  assert.deepEqual(start(getFile(id, 0)), ['application/pdf', 'PDF']);
  assert.deepEqual(start(getFile(id, 1)), ['image/png', 'PNG']);
  assert.throws(() => getFile(id, 2), BadRequest);
  assert.throws(() => getFile(rows.find(({ files }) => files === 'null')!.id, 0), BadRequest);
});
