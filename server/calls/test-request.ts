import { ACCOUNTS } from '../accounts.ts';
import type { Store } from '../store.ts';
import type { CallRequest } from './call.ts';

/** What a call gets, for tests that need no network. */
export const testRequest = (
  store: Store,
  data: CallRequest['data'],
  params: Readonly<Record<string, string>>,
  account = ACCOUNTS[0]!,
): CallRequest => ({
  store,
  account,
  params: new URLSearchParams(params),
  data,
  file: undefined,
  note() {},
});

/** An answer as devices keep it and send it back: not given yet is no null there. */
export const asKept = <Row extends object>(row: Row): Row => ({
  ...row,
  ...('jein' in row && row.jein === null && { jein: '', punkte: -1 }),
});
