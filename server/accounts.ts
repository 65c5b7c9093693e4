import { createHash, randomBytes, randomInt } from 'node:crypto';

import type { Store } from './store.ts';

/** A user who can sign in. The name and the rest of the person lie in `vrk_user`. */
export interface Account {
  readonly id: number;
  readonly user: string;
  readonly password: string;
  /** The variable that names another password. */
  readonly setting: string;
  /** Sees the support card and the backups of all users. */
  readonly systemAdmin: boolean;
}

/** Passwords are settings of this server; the app's own setting for the demo must be the same. */
export const ACCOUNTS: readonly Account[] = [
  { id: 1, user: 'krause', password: 'werkstatt', setting: 'TARVO_PASSWORD', systemAdmin: true },
  { id: 2, user: 'demo', password: 'demodemo', setting: 'TARVO_DEMO_PASSWORD', systemAdmin: false },
].map((account) => ({ ...account, password: process.env[account.setting] || account.password }));

/** Signs that nobody takes for another on a phone's small keys. */
const SIGNS = 'abcdefghijkmnpqrstuvwxyz23456789';

/** For a server that others in the network reach too: they know the README's passwords. */
export function withNewPasswords(accounts: readonly Account[]): readonly Account[] {
  return accounts.map((account) =>
    process.env[account.setting] ? account : { ...account, password: newPassword() },
  );
}

function newPassword(): string {
  return Array.from({ length: 10 }, () => SIGNS[randomInt(SIGNS.length)]).join('');
}

/** Names this installation in the sign-in at the cloud service. */
export const INSTALLATION = 'probe';

const hash = (kind: 'md5' | 'sha256', text: string) => createHash(kind).update(text).digest('hex');

/** Answers what the app gets with its new token, or nothing when name or password is wrong. */
export function signIn(
  store: Store,
  accounts: readonly Account[],
  user: string,
  passwordMd5: string,
) {
  const account = accounts.find((each) => each.user === user);
  if (!account || hash('md5', account.password) !== passwordMd5) return undefined;
  const token = randomBytes(24).toString('hex');
  store.run('INSERT INTO server_sign_ins VALUES (?, ?)', hash('sha256', token), account.id);
  return { account, reply: { verified: 'ok', token, id: account.id, sco: INSTALLATION } };
}

export function accountOf(store: Store, token: string): Account | undefined {
  const known = store.first<{ user_id: number }>(
    'SELECT user_id FROM server_sign_ins WHERE token_hash = ?',
    hash('sha256', token),
  );
  return ACCOUNTS.find((each) => each.id === known?.user_id);
}
