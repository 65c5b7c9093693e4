import { createHash } from 'node:crypto';

import type { CallName } from '../server/calls/index.ts';
import type { TrialServer } from '../server/server.ts';

/** Somebody else at work on the same account: makes calls of the app without the app. */
export async function colleague(server: TrialServer) {
  const frame = `${server.url}/login/index.php?K=PyyLvkltshmqjf826&callback=JSON_CALLBACK`;
  const password = createHash('md5').update('demodemo').digest('hex');
  const signIn = await fetch(`${frame}&action=anmeldung&user=demo&token=${password}`);
  const { token } = (await signIn.json()) as { token: string };
  return async (call: CallName, body: object, params = ''): Promise<unknown> => {
    const address = `${frame}&action=call&func=${call}&token=${token}${params}`;
    return (await fetch(address, { method: 'POST', body: JSON.stringify(body) })).json();
  };
}
