import type { NewRow } from '../../src/app/services/db/schema.ts';
import { addedToAssessment } from '../portfolio/assessment.ts';
import type { Store } from '../store.ts';
import { type CallRequest, idList } from './call.ts';
import { all, measuresOf, UNANSWERED, withoutEmpty } from './checks.ts';
import { type CheckKind, keepChecks } from './keep-checks.ts';
import { asText, list, rowsOf } from './lists.ts';
import { freeOf } from './locks.ts';
import { type DeviceRow, keepValues, pick } from './master-data.ts';
import { recordsOf } from './mst.ts';
import { KINDS, type Kind } from './mst-kinds.ts';

const FOUND = list(
  'vrk_zustandsbewertung',
  ['zb_bezeichnung', 'zb_datum', 'objekt', 'zb_typ'],
  asText('zb_id'),
);

/** Devices don't send the list of rooms or installations: it is made of their header rows. */
const ELEMENTS = `(SELECT json_group_array(CAST(raum_id + anlage_id AS TEXT) ORDER BY zbd_id)
  FROM vrk_zustandsbewertung_detail D
  WHERE D.zb_id = vrk_zustandsbewertung.zb_id AND raum_id + anlage_id > 0)`;

const ASSESSMENTS = all(
  'vrk_zustandsbewertung',
  { ...asText('akt_id', 'jein', 'variante_id'), elemente: ELEMENTS },
  ['zb_erstellt_von', 'zb_erstellt_am', 'zb_bearbeitet_von', 'zb_zeitstempel'],
);
const HEADERS = all('vrk_zustandsbewertung_detail', asText('zb_id', 'raum_id', 'anlage_id'), [
  'zbd_ergebnis',
  'zbd_datum',
]);
const ANSWERS = all(
  'vrk_zustandsbewertung_questions',
  { ...asText('zbd_id', 'quest_id', 'hide'), ...UNANSWERED },
  ['zbq_id', 'change'],
);
/** The download of defects alone tells more. */
const DEFECTS: Kind = {
  ...KINDS['mgl']!,
  records: list(
    'vrk_mangel',
    [
      'anlage_id',
      'teil_id',
      'raum_id',
      'objekt_id',
      'bezeichnung',
      'bemerkung_nf1',
      'bemerkung_nf2',
      'ersteller_id',
      'datum_ma',
      'datum',
      'tech_id',
      'tech_name',
      'status',
      'adress_id',
      'bilderliste',
      'ihtermin',
      'mangeltyp',
      'mangeltech_id',
      'zb_id',
    ],
    { online_id: 'id' },
  ),
};

/** What a device tells of an assessment; it sends neither its scale nor the name of its object. */
const OF_THE_ASSESSMENT = [
  'zb_admin',
  'zb_bezeichnung',
  'zb_typ',
  'zb_datum',
  'zb_status',
  'cat_first',
  'quest_first',
  'variante_id',
  'template_id',
  'jein',
  'objekt_id',
  'akt_id',
];

const KIND: CheckKind = {
  lock: 'zb',
  lists: { checks: 'zb', headers: 'zbd', answers: 'zbq' },
  key: 'zb_id',
  known: 'online_id',
  owner: 'zb_id',
  headers: {
    table: 'vrk_zustandsbewertung_detail',
    key: 'zbd_id',
    columns: ['objekt_id', 'raum_id', 'anlage_id', 'gebaeude_id', 'zbd_bemerkung'],
  },
  answers: {
    table: 'vrk_zustandsbewertung_questions',
    header: 'zbd_id',
    columns: [
      'objekt_id',
      'raum_id',
      'anlage_id',
      'gebaeude_id',
      'quest_id',
      'jein',
      'punkte',
      'bemerkung',
      'hide',
    ],
  },
};

/** Updates the assessment, or makes a new one where the server has none of that id. */
function keepAssessment(store: Store, row: DeviceRow): number {
  const known = Number(row['online_id']);
  const values = pick(row, OF_THE_ASSESSMENT) as NewRow<'vrk_zustandsbewertung'>;
  if (known && store.update('vrk_zustandsbewertung', known, values, 'zb_id')) return known;
  return store.insert('vrk_zustandsbewertung', { ...values, ...addedToAssessment(store, values) });
}

export const assessments = {
  loadZB(request: CallRequest) {
    const found = request.store.all(`${FOUND.select} ORDER BY zb_datum DESC, zb_bezeichnung`);
    const free = freeOf(
      request,
      KIND.lock,
      found.map((row) => Number(row['zb_id'])),
    );
    request.note(`${free.length} assessments`);
    return found.filter((row) => free.includes(Number(row['zb_id'])));
  },

  /** A list that would be empty is left out, but for that of the assessments. */
  downloadZB(request: CallRequest) {
    const { store, data, note } = request;
    const ids = freeOf(request, KIND.lock, idList(data['data1']));
    note(`assessments ${ids.join(', ')}`);
    const lists = withoutEmpty({
      zbd: rowsOf(store, HEADERS, 'zb_id', ids),
      zbq: rowsOf(store, ANSWERS, 'zb_id', ids),
      ...measuresOf(store, ['zb'], ids),
    });
    const found = store.all<{ id: number }>(
      'SELECT id FROM vrk_mangel WHERE zb_id IN (SELECT value FROM json_each(?))',
      ids,
    );
    const defects = freeOf(
      request,
      'mgl',
      found.map(({ id }) => id),
    );
    const { data: mangel, spez: mangel_spez } = recordsOf(store, DEFECTS, defects);
    return {
      zb: rowsOf(store, ASSESSMENTS, 'zb_id', ids),
      ...lists,
      ...(mangel.length && { mangel: { mangel, mangel_spez } }),
    };
  },

  /** An assessment that is new here gets a new id each time it comes. */
  uploadZB(request: CallRequest) {
    const { store, data } = request;
    const kept = keepChecks(request, KIND, (row) => keepAssessment(store, row));
    const newIds = new Map(kept.map(({ old, id }) => [old, id]));
    keepValues(store, 'vrk_spezifikation_value_zb', data['zbspez'], newIds);
    return { ids: kept.map(({ old, id }) => ({ altID: old, neuID: String(id) })) };
  },
};
