import { BadRequest, type CallRequest, RawReply, statusOnly } from './call.ts';

/** A system administrator sees everyone's backups, others their own. */
const VISIBLE = '(user_id = ? OR ?)';

export const backups = {
  uploadbackup: statusOnly(({ store, account, file, note }) => {
    if (!file) throw new BadRequest('the backup file is missing');
    store.run(
      "INSERT INTO server_backups (name, received, content, user_id) VALUES (?, strftime('%d.%m.%Y %H:%M', 'now', 'localtime'), ?, ?)",
      file.name,
      file.content,
      account.id,
    );
    note(`backup ${file.name}`);
    return { ok: true };
  }),

  /** Lists whole databases only: restoring a mere picture queue would leave a device without its data. */
  loadBackups({ store, account }: CallRequest) {
    return store.all(
      `SELECT name, received AS datum, CAST(id AS TEXT) AS file FROM server_backups WHERE ${VISIBLE} AND name LIKE 'bkp%' ORDER BY id DESC`,
      account.id,
      account.systemAdmin,
    );
  },

  getBackup: statusOnly(({ store, account, params }) => {
    const found = store.first<{ content: Uint8Array }>(
      `SELECT content FROM server_backups WHERE ${VISIBLE} AND id = ?`,
      account.id,
      account.systemAdmin,
      params.get('f'),
    );
    if (!found) throw new BadRequest('there is no such backup');
    return new RawReply(found.content, 'text/plain; charset=utf-8');
  }),
};
