import type { Reading } from '../portfolio/meters.ts';
import type { Store } from '../store.ts';
import { BadRequest, type CallRequest, idList, rowList } from './call.ts';
import { asText, list, pathTo, rowsOf } from './lists.ts';
import { freeOf } from './locks.ts';
import { keepRecords } from './module-records.ts';

const part = pathTo('vrk_energie');

/** A room or an installation is told with its building. */
const PATH = `${part('kurzname', 'vrk_objekte', 'objekt_id')} ||
  iif(geb_id AND (raum_id OR anlage_id), ${part('bezeichnung', 'vrk_raumbuch_gebaeude', 'geb_id')} ||
    iif(anlage_id, ${part('name', 'vrk_anlagen', 'anlage_id')}, ${part('bezeichnung', 'vrk_raumbuch', 'raum_id')}), '') ||
  e_bezeichnung`;

const FOUND = list('vrk_energie', ['barcode', 'e_datensammler'], {
  ...asText('id', 'objekt_id'),
  gebaeude_id: 'CAST(geb_id AS TEXT)',
  bezeichnung2: PATH,
});

const whole = (named: Readonly<Record<string, string>> = {}) =>
  list(
    'vrk_energie',
    ['barcode', 'e_datensammler', 'e_bezeichnung', 'e_faktor', 'e_datumerstellt', 'verbrauch'],
    {
      ...asText('id', 'objekt_id', 'geb_id', 'raum_id', 'anlage_id', 'adress_id'),
      ...asText('tech_id', 'tech_id2', 'e_usererstellt'),
      ...named,
    },
  );
/** Downloads lack the path. The server has no second id for what is its own. */
const METERS = whole();
const METER = whole({ bezeichnung2: PATH, online_id: "'0'" });

const VALUES = list('vrk_energie_spez', ['value'], {
  e_id: 'CAST(target_id AS TEXT)',
  ...asText('spez_id'),
});

const TABLES = { records: 'vrk_energie', values: 'vrk_energie_spez', kept: [] } as const;

export const meters = {
  /** With a code the one meter that has it, otherwise a search, which tells little of each. */
  loadEnergie({ store, params, note }: CallRequest) {
    const barcode = params.get('barcode');
    if (barcode !== null) {
      const eq = store.first(`${METER.select} WHERE barcode = ? ORDER BY id LIMIT 1`, barcode);
      note(eq ? `meter ${eq['id']}` : 'no meter');
      return { eq: eq ? { ...eq, spez: valuesOf(store, [Number(eq['id'])]) } : false };
    }
    const found = (expression: string) => `instr(lower(${expression}), lower(?))`;
    const eq = store.all(
      `SELECT * FROM (${FOUND.select}) WHERE objekt_id = ? AND ? IN ('0', gebaeude_id)
        AND ${found('bezeichnung2')} AND ${found('e_datensammler')} ORDER BY bezeichnung2`,
      ...['objekt_id', 'gebaeude_id', 'bezeichnung', 'e_datensammler'].map((name) =>
        String(params.get(name) ?? ''),
      ),
    );
    note(`${eq.length} meters`);
    return { eq };
  },

  /** What somebody else has taken out stays away, though the search shows it. */
  downloadEnergie(request: CallRequest) {
    const ids = freeOf(request, 'energie', idList(request.data['data1']));
    request.note(`meters ${ids.join(', ')}`);
    return withValues(rowsOf(request.store, METERS, 'id', ids), valuesOf(request.store, ids));
  },

  downloadEnergieAll({ store, note }: CallRequest) {
    const dataeq = store.all(METERS.select);
    note(`${dataeq.length} meters`);
    return withValues(dataeq, store.all(VALUES.select));
  },

  /**
   * Readings come as a text within their meter, and take the place of those that were here: nobody has
   * promised more. New ones get an id.
   */
  uploadEnergie(request: CallRequest) {
    const { store, data } = request;
    const number = numbering(store);
    const eqs = rowList(data['eqs']).map((row) => ({
      ...row,
      verbrauch: JSON.stringify(readingsIn(row['verbrauch']).map(number)),
    }));
    const newIds = keepRecords(request, 'energie', TABLES, eqs);
    return { ids: [...newIds].map(([altID, neuID]) => ({ altID, neuID: String(neuID) })) };
  },

  /** One reading of a meter that no device holds. What is sent twice is there twice. */
  uploadVerbrauchEnergie({ store, account, data, note }: CallRequest) {
    const e_id = Number(data['e_id']);
    const sent = { ...(data['verbrauch'] as Reading), online_id: '0', ev_user: String(account.id) };
    const reading = numbering(store)(sent);
    const verbrauch = JSON.stringify([...readingsOf(store, e_id), reading]);
    if (!store.update('vrk_energie', e_id, { verbrauch }))
      throw new BadRequest('there is no such meter');
    note(`reading ${reading.id} of meter ${e_id}`);
    return { id: reading.id };
  },
};

const valuesOf = (store: Store, ids: readonly number[]) => rowsOf(store, VALUES, 'target_id', ids);

/** Without any values there is no list of them. */
const withValues = <Row>(dataeq: readonly Row[], spezeq: readonly Row[]) =>
  spezeq.length ? { dataeq, spezeq } : { dataeq };

function readingsIn(text: unknown): Reading[] {
  return JSON.parse(String(text || '[]')) as Reading[];
}

const readingsOf = (store: Store, id: number) =>
  readingsIn(
    store.first<{ verbrauch: string }>('SELECT verbrauch FROM vrk_energie WHERE id = ?', id)
      ?.verbrauch,
  );

/** Readings of all meters are counted together; those that are known keep their number. */
function numbering(store: Store) {
  let last = store.first<{ id: number }>(
    `SELECT coalesce(max(CAST(value ->> 'id' AS INTEGER)), 0) AS id
      FROM vrk_energie, json_each(iif(verbrauch = '', '[]', verbrauch))`,
  )!.id;
  return (reading: Reading): Reading => {
    if (Number(reading.online_id)) return reading;
    const id = String(++last);
    return { ...reading, id, online_id: id, ev_datum: reading.ev_datum.slice(0, 10) };
  };
}
