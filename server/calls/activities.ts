import type { Row } from '../../src/app/services/db/schema.ts';
import { day } from '../portfolio/day.ts';
import { escaped } from '../portfolio/task.ts';
import { type ElementRef, type TaskElement, elementsOf } from '../portfolio/task-elements.ts';
import type { Store } from '../store.ts';
import { BadRequest, type CallRequest, idList } from './call.ts';
import { quickChecksOf } from './checks.ts';
import { asText, list, rowsOf } from './lists.ts';
import { addScanned } from './scanned-activities.ts';
import { serviceCheckOf } from './packages.ts';

type Activity = Row<'vrk_aktivitaeten'>;

/** What is neither done nor on a colleague's device. */
export const OPEN = `akt_status <> 2 AND akt_id NOT IN
  (SELECT record_id FROM server_locks WHERE kind = 'akt' AND user_id <> ?)`;

const ACTIVITIES = list(
  'vrk_aktivitaeten',
  [
    'akt_id',
    'akt_name',
    'akt_besch',
    'akt_prio',
    'akt_typ',
    'akt_startdatum',
    'akt_enddatum',
    'sort_id',
    'akt_reftyp',
    'akt_ref',
    'akt_instandhaltungstyp',
    'akt_instandhaltungsstandort',
    'akt_status',
    'akt_ergebnis',
    'akt_taetigkeitdata',
    'rma_id',
    'akt_abfolge',
    'akt_bearbeiter',
    'akt_done_by',
    'akt_done_by_datum',
    'akt_refname',
    'qcspecial',
    'qctyp',
    'isbeacon',
    'akt_eqbarcodes',
    'standort',
  ],
  { online_id: 'akt_id', ...asText('akt_instandhaltungsrefid') },
);

const TASKS = list('vrk_tx', [
  'tx_id',
  'akt_id',
  'tx_bearbeiter',
  'tx_data',
  'tx_typ',
  'tx_catfirst',
  'tx_user_erstellt',
  'tx_datum_erstellt',
  'tx_status',
  'sort_id',
]);

const TOURS = list('vrk_aktrm', [
  'rma_id',
  'rma_name',
  'rma_startdatum',
  'rma_enddatum',
  'rma_abfolge',
  'detail',
  'datum',
]);

const PRIORITIES = ['', 'normal', 'hoch'];

function taskElements(store: Store, akt_id: number): TaskElement[] {
  const refs = store.all<ElementRef>(
    `SELECT S.value ->> 'typ' AS typ, CAST(S.value ->> 'rid' AS INTEGER) AS id
     FROM vrk_tx, json_each(tx_data, '$.secuency') S WHERE akt_id = ?`,
    akt_id,
  );
  return elementsOf(store, refs);
}

const asHtml = (elements: readonly TaskElement[]) =>
  `<ul>${elements.map(({ name }) => `<li>${escaped(name)}</li>`).join('')}</ul>`;

const isMaintenance = ({ akt_instandhaltungstyp }: Activity) =>
  akt_instandhaltungstyp === 'kein' ? 0 : 1;

/** What is told of an activity beside its name and times. */
const about = (activity: Activity) => ({
  typ2: isMaintenance(activity) ? activity.akt_instandhaltungstyp : 'Aufgabe',
  ih: isMaintenance(activity),
  prioname: PRIORITIES[activity.akt_prio],
});

const membersOf = ({ detail }: { detail: string | null }) =>
  (JSON.parse(detail || '[]') as unknown[]).map(Number);

/** Open activities that are wanted, and the tours that have one, each with its open members. */
export function offered({ store, account }: CallRequest, wanted: (activity: Activity) => boolean) {
  const open = store.all<Activity>(
    `SELECT * FROM vrk_aktivitaeten WHERE ${OPEN} ORDER BY akt_startdatum, akt_id`,
    account.id,
  );
  const tours = store.rows('vrk_aktrm').map((tour) => ({
    tour,
    members: membersOf(tour).flatMap((id) => open.filter(({ akt_id }) => akt_id === id)),
  }));
  return {
    single: open.filter((activity) => !activity.rma_id && wanted(activity)),
    tours: tours.filter(({ members }) => members.some(wanted)),
  };
}

/** Tours and their members, which name the tour by its id and this one of its dates. */
const tourLists = (
  store: Store,
  { tours }: ReturnType<typeof offered>,
  date: 'datum' | 'rma_startdatum',
) => ({
  aktrma: tours.map(({ tour, members }) => ({
    id: tour.rma_id,
    name: tour.rma_name,
    besch: members[0]!.akt_besch,
    datum: tour[date],
    elemente: asHtml(members.flatMap(({ akt_id }) => taskElements(store, akt_id))),
    ...(date === 'datum'
      ? { rma_startdatum: tour.rma_startdatum, rma_enddatum: tour.rma_enddatum }
      : { enddatum: tour.rma_enddatum }),
  })),
  aktrmad: tours.flatMap(({ tour, members }) =>
    members.map(({ akt_id, akt_name, sort_id }) => ({
      ref: String(tour.rma_id),
      datumref: tour[date],
      id: akt_id,
      name: akt_name,
      sort_id,
    })),
  ),
});

/** What there is to do, with all that is told before it is taken over. */
export const told = (store: Store, found: ReturnType<typeof offered>) => ({
  akt: found.single.map((activity) => ({
    id: String(activity.akt_id),
    name: activity.akt_name,
    besch: activity.akt_besch,
    datum: activity.akt_startdatum.slice(0, 10),
    startdatum: activity.akt_startdatum,
    enddatum: activity.akt_enddatum,
    typ: activity.akt_reftyp,
    prio: activity.akt_prio,
    tkdata: asHtml(taskElements(store, activity.akt_id)),
    ...about(activity),
  })),
  ...tourLists(store, found, 'datum'),
});

/** Says whether an activity has to do with what was typed and chosen; nothing means anything. */
function searched({ store, params }: CallRequest): (activity: Activity) => boolean {
  const lower = (text: string | null) => (text ?? '').toLocaleLowerCase('de').trim();
  const [category, name] = [lower(params.get('techname')), lower(params.get('elementname'))];
  const [location, object] = [Number(params.get('sortid')), Number(params.get('objekt_id'))];
  const topics = (akt_id: number) =>
    store.all<{ name: string }>(
      `SELECT K.name FROM vrk_tx, json_each(tx_catfirst) E
       JOIN vrk_categories K ON K.id = CAST(E.value ->> 'id' AS INTEGER) WHERE akt_id = ?`,
      akt_id,
    );

  return ({ akt_id, sort_id, akt_refname }) => {
    if (location && sort_id !== location) return false;
    if (!object && !category && !name) return true;
    const elements = taskElements(store, akt_id);
    const place = store.first<{ objekt_id: number }>(
      'SELECT objekt_id FROM vrk_standorte WHERE sort_id = ?',
      sort_id,
    );
    const objects = [place?.objekt_id, ...elements.map(({ objekt_id }) => objekt_id)];
    const categories = [
      ...elements.map((each) => each.category),
      ...topics(akt_id).map((each) => each.name),
    ];
    const names = [akt_refname, ...elements.map((each) => each.name)];
    return (
      (!object || objects.includes(object)) &&
      categories.concat('').some((each) => lower(each).includes(category)) &&
      names.some((each) => lower(each).includes(name))
    );
  };
}

export const activities = {
  loadAKT(request: CallRequest) {
    const found = offered(request, searched(request));
    request.note(`${found.single.length} activities, ${found.tours.length} tours`);
    return {
      akt: found.single.map((activity) => ({
        id: activity.akt_id,
        name: activity.akt_name,
        datum: activity.akt_startdatum,
        enddatum: activity.akt_enddatum,
        sort_id: String(activity.sort_id),
        typ: activity.akt_reftyp,
        ih: isMaintenance(activity),
        standort: activity.standort,
      })),
      ...tourLists(request.store, found, 'rma_startdatum'),
    };
  },

  /** What is due today or was before, at one location. */
  checkAKTstandort(request: CallRequest) {
    const { store, params, note } = request;
    const location = Number(params.get('sortid'));
    const found = offered(
      request,
      (each) => each.sort_id === location && each.akt_startdatum < day(1),
    );
    note(`${found.single.length} activities, ${found.tours.length} tours at location ${location}`);
    return told(store, found);
  },

  getAKTInfo({ store, params }: CallRequest) {
    const akt_id = Number(params.get('akt_id'));
    addScanned(store, [akt_id]);
    const activity = store.first<Activity>(
      'SELECT * FROM vrk_aktivitaeten WHERE akt_id = ?',
      akt_id,
    );
    if (!activity) throw new BadRequest('there is no such activity');
    return {
      beschreibung: activity.akt_besch,
      elemente: asHtml(taskElements(store, akt_id)),
      ...about(activity),
    };
  },

  /** Single activities, tours and the tours' members; what a colleague took meanwhile is missing. */
  downloadAKT({ store, account, data, note }: CallRequest) {
    const wanted = [...idList(data['data1']), ...idList(data['data3'])];
    addScanned(store, wanted);
    const open = store.all<{ akt_id: number }>(
      `SELECT akt_id FROM vrk_aktivitaeten WHERE ${OPEN} AND akt_id IN (SELECT value FROM json_each(?))`,
      account.id,
      wanted,
    );
    const ids = open.map(({ akt_id }) => akt_id);
    note(`activities ${ids.join(', ')}`);

    const akt = rowsOf(store, ACTIVITIES, 'akt_id', ids).map((row) => {
      const check = Number(row['akt_ref']);
      if (row['akt_reftyp'] === 'qc') return { ...row, qcdata: quickChecksOf(store, [check]) };
      if (row['akt_reftyp'] === 'qs') return { ...row, pakete: serviceCheckOf(store, check) };
      return row;
    });
    // a tour has several dates, and only the members say which of them are meant
    const aktrm = rowsOf(store, TOURS, 'rma_id', idList(data['data2'])).filter((tour) =>
      membersOf(tour as { detail: string }).some((id) => ids.includes(id)),
    );
    const txdata = rowsOf(store, TASKS, 'akt_id', ids);
    return { akt, ...(aktrm.length && { aktrm }), ...(txdata.length && { txdata }) };
  },
};
