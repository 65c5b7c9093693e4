import type { NewRow } from '../../src/app/services/db/schema.ts';
import { addedByServer } from '../portfolio/quick-check.ts';
import type { Store } from '../store.ts';
import { type CallRequest, idList } from './call.ts';
import { quickChecksOf } from './checks.ts';
import { type CheckKind, keepChecks } from './keep-checks.ts';
import { asText, list } from './lists.ts';
import { FREE } from './locks.ts';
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

const QUICK_CHECKS: CheckKind = {
  lock: 'qc',
  lists: { checks: 'check', headers: 'checkd', answers: 'checkq' },
  key: 'id',
  known: 'id',
  owner: 'quickcheck_id',
  headers: {
    table: 'vrk_raumbuch_quickcheck_detail',
    key: 'id',
    columns: [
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
    ],
  },
  answers: {
    table: 'vrk_raumbuch_questions',
    header: 'quickcheckd_id',
    columns: [
      'objekt_id',
      'raum_id',
      'anlage_id',
      'quest_id',
      'jein',
      'punkte',
      'bemerkung',
      'change',
      'hide',
    ],
  },
};

/** Updates the check, or makes a new one where the server has none of that id. */
function keepCheck(store: Store, check: DeviceRow): number {
  const known = Number(check['id']);
  const values = pick(check, OF_THE_CHECK) as NewRow<'vrk_raumbuch_quickcheck'>;
  if (store.update('vrk_raumbuch_quickcheck', known, values)) return known;
  return store.insert('vrk_raumbuch_quickcheck', { ...values, ...addedByServer(store, values) });
}

/** Devices don't send the list of elements: those with a header row join the ones known here. */
function listElements(store: Store, id: number): void {
  store.run(
    `UPDATE vrk_raumbuch_quickcheck SET elemente = (SELECT json_group_array(DISTINCT value) FROM
       (SELECT CAST(value AS INTEGER) AS value FROM json_each(elemente) UNION ALL
        SELECT coalesce(nullif(raum_id, 0), anlage_id) FROM vrk_raumbuch_quickcheck_detail
        WHERE quickcheck_id = vrk_raumbuch_quickcheck.id)) WHERE id = ?`,
    id,
  );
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
    const { store } = request;
    const kept = keepChecks(request, QUICK_CHECKS, (check) => keepCheck(store, check));
    for (const { id } of kept) listElements(store, id);
    return { ids: kept.map(({ old, id }) => ({ altID: String(old), neuID: id })) };
  },
};
