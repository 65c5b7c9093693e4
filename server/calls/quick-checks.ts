import type { NewRow } from '../../src/app/services/db/schema.ts';
import { addedByServer } from '../portfolio/quick-check.ts';
import type { Store } from '../store.ts';
import { type CallRequest, idList, rowList } from './call.ts';
import { quickChecksOf } from './checks.ts';
import { asText, list } from './lists.ts';
import { FREE, heldByOthers } from './locks.ts';
import { type DeviceRow, pick } from './master-data.ts';

const FOUND = list(
  'vrk_raumbuch_quickcheck',
  ['bezeichnung', 'datum', 'objekt', 'typ', 'status'],
  asText('id', 'special'),
);

/** What a device tells of a check; it sends neither its scale nor the lists of its places. */
const OF_THE_CHECK = [
  'special',
  'appqc_id',
  'typ',
  'active',
  'offline',
  'offline_time',
  'offline_user',
  'objekt_id',
  'bezeichnung',
  'begleiter',
  'hide',
  'cat_first',
  'quest_first',
  'variant',
  'checkbeendigung',
  'ergebnis',
  'datum',
  'user_id',
  'ios',
  'template_id',
  'status',
  'vertragshalter',
  'fehler',
  'maxanzahl',
  'annahmezahl',
];
const OF_THE_HEADER = [
  'anlage_id',
  'raum_id',
  'objekt_id',
  'gebaeude_id',
  'bemerkung',
  'begehungsdatum',
  'quest_hide',
  'cat_last',
  'quest_last',
  'ergebnis',
];
const OF_THE_ANSWER = [
  'objekt_id',
  'raum_id',
  'anlage_id',
  'quest_id',
  'jein',
  'punkte',
  'bemerkung',
  'change',
  'hide',
];

/** Updates the check, or makes a new one where the server has none of that id. */
function keepCheck(store: Store, check: DeviceRow): number {
  const known = Number(check['id']);
  const values = pick(check, OF_THE_CHECK) as NewRow<'vrk_raumbuch_quickcheck'>;
  if (store.update('vrk_raumbuch_quickcheck', known, values)) return known;
  return store.insert('vrk_raumbuch_quickcheck', { ...values, ...addedByServer(store, values) });
}

/** The header rows and answers as the device has them now; what it removed is removed here too. */
function keepElements(
  store: Store,
  quickcheck_id: number,
  headers: readonly DeviceRow[],
  answers: readonly DeviceRow[],
): void {
  const stored = store.all<{ id: number }>(
    'SELECT id FROM vrk_raumbuch_quickcheck_detail WHERE quickcheck_id = ?',
    quickcheck_id,
  );
  const known = new Set(stored.map(({ id }) => id));
  const newIds = new Map(
    headers.map((header) => {
      const id = Number(header['id']);
      const values = { ...pick(header, OF_THE_HEADER), quickcheck_id };
      if (!known.has(id))
        return [
          id,
          store.insert(
            'vrk_raumbuch_quickcheck_detail',
            values as NewRow<'vrk_raumbuch_quickcheck_detail'>,
          ),
        ];
      store.update('vrk_raumbuch_quickcheck_detail', id, values);
      return [id, id];
    }),
  );
  store.run(
    `DELETE FROM vrk_raumbuch_quickcheck_detail
     WHERE quickcheck_id = ? AND id NOT IN (SELECT value FROM json_each(?))`,
    quickcheck_id,
    [...newIds.values()],
  );
  store.run('DELETE FROM vrk_raumbuch_questions WHERE quickcheck_id = ?', quickcheck_id);
  for (const answer of answers) {
    const header = Number(answer['quickcheckd_id']);
    store.insert('vrk_raumbuch_questions', {
      ...(pick(answer, OF_THE_ANSWER) as NewRow<'vrk_raumbuch_questions'>),
      quickcheck_id,
      // one that never came stays as it is, so that a test sees it
      quickcheckd_id: newIds.get(header) ?? header,
    });
  }
}

/** Devices don't send the list of elements: those with a header row join the ones known here. */
function listElements(store: Store, id: number, headers: readonly DeviceRow[]): void {
  const { elemente } = store.first<{ elemente: string }>(
    'SELECT elemente FROM vrk_raumbuch_quickcheck WHERE id = ?',
    id,
  )!;
  const known = (JSON.parse(elemente) as unknown[]).map(Number);
  const came = headers.map(({ raum_id, anlage_id }) => Number(raum_id) || Number(anlage_id));
  store.update('vrk_raumbuch_quickcheck', id, {
    elemente: JSON.stringify([...new Set([...known, ...came])]),
  });
}

export const quickChecks = {
  /** Checks of activities come with their activity alone. */
  loadQC({ store, account, note }: CallRequest) {
    const qcs = store.all(
      `${FOUND.select} WHERE NOT hide AND NOT akt_id AND ${FREE} ORDER BY datum DESC, bezeichnung`,
      'qc',
      account.id,
    );
    note(`${qcs.length} quick checks`);
    return { qcs };
  },

  downloadQC({ store, account, data, note }: CallRequest) {
    const free = store.all<{ id: number }>(
      `SELECT id FROM vrk_raumbuch_quickcheck WHERE ${FREE} AND id IN (SELECT value FROM json_each(?))`,
      'qc',
      account.id,
      idList(data['data1']),
    );
    const ids = free.map(({ id }) => id);
    note(`quick checks ${ids.join(', ')}`);
    return quickChecksOf(store, ids);
  },

  /**
   * A check that is new here gets a new id each time it comes. What a colleague has taken out stays as
   * it is, and isn't named in the reply.
   */
  uploadQC(request: CallRequest) {
    const { store, data, note } = request;
    const [headers, answers] = [rowList(data['checkd']), rowList(data['checkq'])];
    const checks = rowList(data['check']);
    const held = heldByOthers(
      request,
      'qc',
      checks.map(({ id }) => Number(id)),
    );
    const ids = checks
      .map((check) => ({ check, old: Number(check['id']) }))
      .filter(({ old }) => !held.includes(old))
      .map(({ check, old }) => {
        const neuID = keepCheck(store, check);
        const isOwn = (row: DeviceRow) => Number(row['quickcheck_id']) === old;
        const elements = headers.filter(isOwn);
        keepElements(store, neuID, elements, answers.filter(isOwn));
        listElements(store, neuID, elements);
        return { altID: String(old), neuID };
      });
    note(`${ids.length} quick checks${held.length ? `, ${held.length} refused` : ''}`);
    return { ids };
  },
};
