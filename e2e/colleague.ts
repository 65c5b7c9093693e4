import { createHash } from 'node:crypto';

import type { CallName } from '../server/calls/index.ts';
import type { TrialServer } from '../server/server.ts';

/** Who works on the same account: somebody else, or the user on his second device. */
const USERS = { demo: 'demodemo', krause: 'werkstatt' };

/** Makes calls of the app without the app. */
export async function colleague(server: TrialServer, user: keyof typeof USERS = 'demo') {
  const frame = `${server.url}/login/index.php?K=PyyLvkltshmqjf826&callback=JSON_CALLBACK`;
  const password = createHash('md5').update(USERS[user]).digest('hex');
  const signIn = await fetch(`${frame}&action=anmeldung&user=${user}&token=${password}`);
  const { token } = (await signIn.json()) as { token: string };
  return async (call: CallName, body: object, params = ''): Promise<unknown> => {
    const address = `${frame}&action=call&func=${call}&token=${token}${params}`;
    return (await fetch(address, { method: 'POST', body: JSON.stringify(body) })).json();
  };
}
