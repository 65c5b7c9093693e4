import type { Db } from '../../../../services/db/db.service';
import { qb } from '../../../../services/db/statements';
import type { Account } from '../../../../services/server/user';

/** The accounts that were used on this device, in the order of their first sign-in. */
export async function storeAccounts(db: Db, accounts: readonly Account[]): Promise<void> {
  await db.query(qb.updateTable('lokal_users').set({ accounts: JSON.stringify(accounts) }));
}
