import { now } from '../portfolio/day.ts';
import type { CallRequest } from './call.ts';
import { idList, rowList } from './call.ts';
import { withoutEmpty } from './checks.ts';
import { asText, list, rowsOf } from './lists.ts';
import { FREE } from './locks.ts';
import { keepRecords } from './module-records.ts';

const STANDARD = "mn_art = 'Standart'";

/** The category that was chosen, or that of the room or installation. */
const CATEGORY = `coalesce((SELECT K.name FROM vrk_categories K WHERE K.id = coalesce(nullif(stufe, 0),
  (SELECT A.tech_id FROM vrk_anlagen A WHERE A.id = anlage_id),
  (SELECT R.tech_id FROM vrk_raumbuch R WHERE R.id = vrk_massnahmen.raum_id))), '')`;

const FOUND = list('vrk_massnahmen', ['id', 'beschreibung', 'ultimatum'], {
  objekt: '(SELECT O.kurzname FROM vrk_objekte O WHERE O.id = objekt_id)',
  kat: CATEGORY,
  ...asText('prio'),
});

const MEASURES = list(
  'vrk_massnahmen',
  [
    'id',
    'aid',
    'mn_art',
    'auftraggeber',
    'beauftragter',
    'beauftragter2',
    'beauftragter3',
    'beauftragter4',
    'bearbeiter3',
    'done_by',
    'stufe',
    'stufe_dup',
    'teil_id',
    'anlage_id',
    'raum_id',
    'gebaeude_id',
    'objekt_id',
    'quest_id',
    'bewertung_id',
    'infoan',
    'kosten',
    'ref',
    'beschreibung',
    'ultimatum',
    'done',
    'done_by_datum',
    'nkt1',
    'nkt2',
    'erstellt',
  ],
  asText('prio', 'adress_id', 'erledigt', 'erledigt2'),
);

const VALUES = list('vrk_spezifikation_value_mn', ['spez_id', 'value'], asText('target_id'));

const TABLES = {
  records: 'vrk_massnahmen',
  values: 'vrk_spezifikation_value_mn',
  // devices get no comments, and send an empty one back
  kept: ['kommentar', 'erstellt'],
} as const;

export const measures = {
  /** Standard measures that aren't done. The others travel with their evaluations. */
  loadMn({ store, account, params, note }: CallRequest) {
    const mn = store.all(
      `${FOUND.select} WHERE ${STANDARD} AND erledigt2 < 100 AND ${FREE}
        AND ? IN (0, auftraggeber, beauftragter, beauftragter2, beauftragter3, beauftragter4)
        AND ? IN (0, objekt_id) ORDER BY ultimatum, id`,
      'mn',
      account.id,
      Number(params.get('userid')),
      Number(params.get('oid')),
    );
    note(`${mn.length} measures`);
    return { mn };
  },

  /** A list that would be empty is left out. */
  downloadMn({ store, account, data, note }: CallRequest) {
    const free = store.all<{ id: number }>(
      `SELECT id FROM vrk_massnahmen WHERE ${STANDARD} AND ${FREE} AND id IN (SELECT value FROM json_each(?))`,
      'mn',
      account.id,
      idList(data['data1']),
    );
    const ids = free.map(({ id }) => id);
    note(`measures ${ids.join(', ')}`);
    return withoutEmpty({
      data: rowsOf(store, MEASURES, 'id', ids),
      spez: rowsOf(store, VALUES, 'target_id', ids),
    });
  },

  /**
   * Measures of all origins; they carry the device's id as `appmn_id`. The ids of their evaluations
   * are taken as they come, so that a test sees those that only a device knows.
   */
  uploadmn(request: CallRequest) {
    const rows = rowList(request.data['mn']).map((row) => ({
      ...row,
      id: row['appmn_id'],
      erstellt: String(row['erstellt'] ?? '') > '0001' ? row['erstellt'] : now(),
    }));
    const newIds = keepRecords(request, 'mn', TABLES, rows);
    return { ids: [...newIds].map(([id, neuID]) => ({ altID: String(id), neuID })) };
  },
};
