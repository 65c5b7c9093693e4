import { now } from '../portfolio/day.ts';
import type { Store } from '../store.ts';
import { type CallRequest, idList, rowList } from './call.ts';
import { asText, list, pathTo, rowsOf } from './lists.ts';
import { FREE, freeOf } from './locks.ts';
import { keepRecords } from './module-records.ts';

const part = pathTo('vrk_equipment');

/** A room is told with its building. */
const PATH = `${part('kurzname', 'vrk_objekte', 'objekt_id')} ||
  iif(gebaeude_id, ${part('bezeichnung', 'vrk_raumbuch_gebaeude', 'gebaeude_id')} ||
    ${part('bezeichnung', 'vrk_raumbuch', 'raum_id')}, '') || coalesce(bezeichnung, '')`;

const FOUND = list('vrk_equipment', ['barcode', 'hersteller'], {
  ...asText('id', 'anzahl', 'objekt_id', 'gebaeude_id'),
  bezeichnung2: PATH,
});

const ITEMS = list(
  'vrk_equipment',
  ['barcode', 'rfid', 'bezeichnung', 'hersteller', 'anmerkung', 'erstellt_am', 'zeitstempel'],
  {
    ...asText('id', 'zustaendiger', 'anzahl', 'objektlos', 'erstellt_von', 'bearbeitet_von'),
    ...asText('objekt_id', 'gebaeude_id', 'raum_id', 'geschoss'),
    bezeichnung2: PATH,
  },
);

const TAGGED = list('vrk_equipment', ['rfid', 'bezeichnung', 'barcode']);

/** An item's id is a text, that of its values a number: nobody has promised either. */
const VALUES = list('vrk_equipment_spez', ['target_id', 'value'], asText('spez_id'));

const TABLES = {
  records: 'vrk_equipment',
  values: 'vrk_equipment_spez',
  // devices get no photos, and send those that they took themselves
  kept: ['erstellt_von', 'erstellt_am', 'bildernamen'],
} as const;

const valuesOf = (store: Store, ids: readonly number[]) => rowsOf(store, VALUES, 'target_id', ids);

const lower = (text: unknown) => String(text ?? '').toLocaleLowerCase('de');

export const equipment = {
  /** With a code the one item that has it, whoever holds it; otherwise a search for what is free. */
  loadEq({ store, account, params, note }: CallRequest) {
    const barcode = params.get('barcode');
    if (barcode !== null) {
      const eq = store.first(
        `${ITEMS.select} WHERE barcode = ? AND barcode <> '' ORDER BY id LIMIT 1`,
        barcode,
      );
      note(eq ? `equipment ${eq['id']}` : 'no equipment');
      // nothing is an empty list here
      return { eq: eq ? { ...eq, spez: valuesOf(store, [Number(eq['id'])]) } : [] };
    }
    const free = store.all(
      `${FOUND.select} WHERE ${FREE} AND ? IN (-1, objekt_id) AND ? IN (0, gebaeude_id)
        ORDER BY bezeichnung2, id`,
      'eq',
      account.id,
      Number(params.get('objekt_id')),
      Number(params.get('gebaeude_id')),
    );
    const text = lower(params.get('text'));
    const eq = free.filter(({ bezeichnung2 }) => lower(bezeichnung2).includes(text));
    note(`${eq.length} pieces of equipment`);
    return { eq };
  },

  /** Without any values there is no list of them. */
  downloadEq(request: CallRequest) {
    const { store, data, note } = request;
    const ids = freeOf(request, 'eq', idList(data['data1']));
    note(`equipment ${ids.join(', ')}`);
    const spezeq = valuesOf(store, ids);
    return { dataeq: rowsOf(store, ITEMS, 'id', ids), ...(spezeq.length && { spezeq }) };
  },

  /** The whole stock locks nothing, so it holds what others have taken out too. */
  downloadEqAll({ store, note }: CallRequest) {
    const dataeq = store.all(ITEMS.select);
    note(`${dataeq.length} pieces of equipment`);
    return { dataeq, spezeq: store.all(VALUES.select) };
  },

  /** Tags are compared letter by letter. Without any equipment there is no list. */
  loadRFIDEq({ store, params, note }: CallRequest) {
    const tags = (params.get('ids') ?? '').split(',').filter(Boolean);
    const eq = store.all(
      `${TAGGED.select} WHERE rfid IN (SELECT value FROM json_each(?)) ORDER BY id`,
      tags,
    );
    note(`${eq.length} pieces of equipment for ${tags.length} tags`);
    return eq.length ? { eq } : {};
  },

  /** Places are taken as they come, so that a test sees those that only a device knows. */
  uploadEq(request: CallRequest) {
    const { store, account, data } = request;
    const rows = rowList(data['eqs']).map((row) => {
      const room = store.first('SELECT geschoss FROM vrk_raumbuch WHERE id = ?', row['raum_id']);
      return {
        ...row,
        geschoss: room?.['geschoss'] ?? 0,
        erstellt_von: account.id,
        erstellt_am: now(),
        bearbeitet_von: account.id,
        zeitstempel: now(),
      };
    });
    const newIds = keepRecords(request, 'eq', TABLES, rows);
    return {
      ids: [...newIds].map(([altID, neuID]) => ({ altID: String(altID), neuID: String(neuID) })),
    };
  },
};
