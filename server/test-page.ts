import type { ServerResponse } from 'node:http';

import { accountOf } from './accounts.ts';
import type { Store } from './store.ts';

export const TEST_PAGE = '/test/login/ticket/';

/** Tells support whose login a device holds. */
export function answerTestPage(store: Store, response: ServerResponse, token: string): void {
  const account = accountOf(store, token);
  response.writeHead(account ? 200 : 403, { 'Content-Type': 'text/plain; charset=utf-8' });
  response.end(account ? `Signed in as ${account.user}\n` : 'This login is not accepted\n');
}
