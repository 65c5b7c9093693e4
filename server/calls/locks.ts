import { BadRequest, type CallRequest, idList, statusOnly } from './call.ts';

/** Activities are locked as "akt" and released as "tk". */
function lockKind(params: URLSearchParams): string {
  const kind = params.get('typ');
  if (!kind) throw new BadRequest('the kind of lock is missing');
  return kind === 'tk' ? 'akt' : kind;
}

/** For searches: what somebody else has taken out comes back with its release. */
export const FREE =
  'id NOT IN (SELECT record_id FROM server_locks WHERE kind = ? AND user_id <> ? AND record_id = id)';

/** Those of the records that nobody else has taken out. */
export function freeOf(request: CallRequest, kind: string, ids: readonly number[]): number[] {
  const held = new Set(heldByOthers(request, kind, ids));
  return ids.filter((id) => !held.has(id));
}

/** Those of the records that somebody else has taken out. */
export const heldByOthers = (
  { store, account }: CallRequest,
  kind: string,
  ids: readonly number[],
): number[] =>
  store
    .all<{ record_id: number }>(
      'SELECT record_id FROM server_locks WHERE kind = ? AND user_id <> ? AND record_id IN (SELECT value FROM json_each(?))',
      kind,
      account.id,
      ids,
    )
    .map((lock) => lock.record_id);

/** A lock that someone else holds stays theirs. */
export function lockFor(
  { store, account }: CallRequest,
  kind: string,
  ids: readonly number[],
): void {
  for (const id of ids)
    store.run('INSERT OR IGNORE INTO server_locks VALUES (?, ?, ?)', kind, id, account.id);
}

export const locks = {
  blockMstIds: statusOnly((request) => {
    const { params, data, note } = request;
    const kind = lockKind(params);
    const ids = idList(data['data1']);
    lockFor(request, kind, ids);
    note(`${kind} ${ids.join(', ')} locked`);
    return { ids };
  }),

  setAppNull: statusOnly(({ store, account, params, data, note }) => {
    const kind = lockKind(params);
    const ids = idList(data['data1']);
    store.run(
      'DELETE FROM server_locks WHERE kind = ? AND user_id = ? AND record_id IN (SELECT value FROM json_each(?))',
      kind,
      account.id,
      ids,
    );
    note(`${kind} ${ids.join(', ')} released`);
    return { ids };
  }),

  /** Answers those that someone else holds. The ids are texts, so that nobody relies on numbers. */
  checkSperrung(request: CallRequest) {
    const { params, data } = request;
    return heldByOthers(request, lockKind(params), idList(data['data1'])).map(String);
  },
};
