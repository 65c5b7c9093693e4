import type { NewRow } from '../../src/app/services/db/schema.ts';
import { now } from '../portfolio/day.ts';
import { type CallRequest, idList, rowList } from './call.ts';
import { asText, list, rowsOf } from './lists.ts';
import { FREE, freeOf } from './locks.ts';
import { pick } from './master-data.ts';

const FOUND = list('vrk_equipment_inventur', ['bezeichnung'], {
  ...asText('id', 'objekt_id'),
  oname: '(SELECT O.kurzname FROM vrk_objekte O WHERE O.id = objekt_id)',
});

const INVENTORIES = list(
  'vrk_equipment_inventur',
  ['bezeichnung', 'ultimatum_ist'],
  asText('id', 'objekt_id', 'ok', 'nok'),
);

const RESULTS = list(
  'vrk_equipment_inventur_detail',
  ['inventur_id', 'bemerkung'],
  asText('id', 'objekt_id', 'gebaeude_id', 'geschoss', 'raum_id', 'equipment_id', 'vorhanden'),
);

const OF_THE_RESULT = [
  'objekt_id',
  'gebaeude_id',
  'geschoss',
  'raum_id',
  'equipment_id',
  'vorhanden',
  'bemerkung',
];

export const inventories = {
  /** One that came back is offered again: more can be counted. */
  loadInventur({ store, account, params, note }: CallRequest) {
    const inventuren = store.all(
      `${FOUND.select} WHERE ${FREE} AND ? IN (0, objekt_id) AND instr(lower(bezeichnung), lower(?))
        ORDER BY bezeichnung`,
      'inventur',
      account.id,
      Number(params.get('objekt_id')),
      params.get('text') ?? '',
    );
    note(`${inventuren.length} inventories`);
    return { inventuren };
  },

  downloadInventur(request: CallRequest) {
    const { store, data, note } = request;
    const ids = freeOf(request, 'inventur', idList(data['data1']));
    note(`inventories ${ids.join(', ')}`);
    return {
      datainventur: rowsOf(store, INVENTORIES, 'id', ids),
      datainventurdetail: rowsOf(store, RESULTS, 'inventur_id', ids),
    };
  },

  /**
   * The results that came take the place of those that were here. Devices make no inventories: what
   * isn't known, or is with somebody else, is stored nowhere and not named. Equipment is taken as it
   * is named, so that a test sees ids that only a device knows.
   */
  uploadInventur(request: CallRequest) {
    const { store, account, data, note } = request;
    const sent = rowList(data['inventuren']);
    const results = rowList(data['inventurend']);
    const known = (row: (typeof sent)[number]) => Number(row['online_id']);
    const free = freeOf(request, 'inventur', sent.map(known));
    const kept = sent.filter(
      (row) =>
        free.includes(known(row)) &&
        store.update('vrk_equipment_inventur', known(row), pick(row, ['ok', 'nok'])),
    );
    for (const row of kept) {
      const id = known(row);
      store.run('DELETE FROM vrk_equipment_inventur_detail WHERE inventur_id = ?', id);
      for (const result of results.filter(
        (each) => Number(each['inventur_id']) === Number(row['id']),
      ))
        store.insert('vrk_equipment_inventur_detail', {
          ...pick(result, OF_THE_RESULT),
          ...{ inventur_id: id, online_inventur_id: id, bearbeiter: account.id, ts: now() },
        } as NewRow<'vrk_equipment_inventur_detail'>);
    }
    note(`${kept.length} of ${sent.length} inventories, ${results.length} results`);
    return { ids: kept.map((row) => ({ altID: String(row['id']), neuID: known(row) })) };
  },
};
