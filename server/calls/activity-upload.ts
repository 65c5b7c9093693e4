import type { NewRow } from '../../src/app/services/db/schema.ts';
import { day } from '../portfolio/day.ts';
import { type CallRequest, idList, rowList } from './call.ts';
import { type DeviceRow, pick } from './master-data.ts';
import { keepSignature } from './signatures.ts';

/** A task itself stays as it was handed out. */
const OF_THE_TASK = ['tx_ts', 'tx_status', 'tx_done_by', 'tx_done_by_datum'];
const OF_THE_ANSWER = [
  'txq_quest_id',
  'txq_value',
  'txq_bemerkung',
  'txq_done_by_datum',
  'objekt_id',
  'anlage_id',
  'raum_id',
  'teil_id',
  'equipment_id',
];

/**
 * The activities that this user has taken out. Everything else is refused: what was taken back, and what
 * somebody else has done.
 */
const ownOf = ({ store, account }: CallRequest, ids: readonly number[]) =>
  store.all<{ akt_id: number; akt_reftyp: string }>(
    `SELECT akt_id, akt_reftyp FROM vrk_aktivitaeten WHERE akt_id IN (SELECT value FROM json_each(?))
       AND (akt_status <> 2 OR akt_done_by = ?)
       AND akt_id IN (SELECT record_id FROM server_locks WHERE kind = 'akt' AND user_id = ?)`,
    ids,
    account.id,
    account.id,
  );

/** Stores a task with its answers, in place of those of an earlier upload, and answers its id here. */
function keepTask({ store }: CallRequest, task: DeviceRow, answers: readonly DeviceRow[]): number {
  const { tx_id } = store.first<{ tx_id: number }>(
    'SELECT tx_id FROM vrk_tx WHERE akt_id = ?',
    task['akt_id'],
  )!;
  const values = pick(task, OF_THE_TASK);
  for (const [column, value] of Object.entries(values))
    store.run(`UPDATE vrk_tx SET ${column} = ? WHERE tx_id = ?`, value, tx_id);
  store.run('DELETE FROM vrk_tx_questions WHERE tx_id = ?', tx_id);
  store.insertAll(
    'vrk_tx_questions',
    answers.map((row) => ({ ...pick(row, OF_THE_ANSWER), tx_id }) as NewRow<'vrk_tx_questions'>),
  );
  return tx_id;
}

export const activityUpload = {
  /** Activities without a task have nothing by which the reply could name them. */
  uploadAKT(request: CallRequest) {
    const { store, account, data, note } = request;
    const sent = (data['data'] ?? {}) as DeviceRow;
    const asked = idList(sent['akts']);
    const [tasks, answers] = [rowList(sent['tx']), rowList(sent['txq'])];
    const taskOf = (id: number) => tasks.find((row) => Number(row['akt_id']) === id);

    // a task activity without its task isn't done
    const done = ownOf(request, asked).filter(
      ({ akt_id, akt_reftyp }) => akt_reftyp !== 'tk' || taskOf(akt_id),
    );
    const ids = done.flatMap(({ akt_id }) => {
      store.run(
        'UPDATE vrk_aktivitaeten SET akt_status = 2, akt_done_by = ?, akt_done_by_datum = ? WHERE akt_id = ?',
        account.id,
        day(0),
        akt_id,
      );
      const task = taskOf(akt_id);
      if (!task) return [];
      const own = answers.filter((row) => Number(row['tx_id']) === Number(task['tx_id']));
      return { altID: String(task['tx_id']), neuID: keepTask(request, task, own) };
    });

    for (const tour of rowList(sent['rma']))
      store.run(
        'UPDATE vrk_aktrm SET rma_besch = ?, rma_begr = ?, rma_userid = ? WHERE rma_id = ? AND rma_startdatum = ?',
        tour['rmab_bemerkung'],
        tour['rmab_begrundung'],
        tour['rmab_userid'],
        tour['rma_id'],
        tour['rma_startdatum'],
      );
    keepSignature(
      request,
      'akt',
      done.map(({ akt_id }) => akt_id),
      sent['signatureImage'],
    );
    note(`${done.length} of ${asked.length} activities, ${ids.length} tasks`);
    return { ids };
  },
};
