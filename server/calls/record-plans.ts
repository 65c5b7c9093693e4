import { day } from '../portfolio/day.ts';
import type { CallRequest } from './call.ts';

const appointment = (offset: number, typ: string, interval: string) => ({
  ultimatum_ist: day(offset),
  typ,
  interval,
  bearbeiter: 'Krause, Petra',
});

/** One activity from this morning on, for what has a code; unknown codes have none. */
function activitiesAt(table: string, { store, params }: CallRequest) {
  const code = params.get('bc');
  const found = store.all<{ id: number }>(`SELECT id FROM ${table} WHERE barcode = ?`, code);
  return {
    akt: found.map(({ id }) => ({
      id: 5_000_000 + id,
      name: 'Sichtprüfung und Reinigung',
      besch: 'Auf Dichtheit und Geräusche achten.',
      datum: day(0),
      startdatum: `${day(0)} 00:00:00`,
      enddatum: `${day(0)} 16:00:00`,
      typ2: 'Inspektion',
      ih: 0,
      prio: 1,
      prioname: 'normal',
      tkdata: `<ul><li>Code <b>${id}</b></li></ul>`,
      isbeacon: 0,
      sort_id: 0,
    })),
  };
}

/** Nothing is planned for records that only a device has. */
function plansOf({ store, params }: CallRequest) {
  const teil = Number(params.get('teil_id'));
  const table = teil ? 'vrk_anlagen_teile' : 'vrk_anlagen';
  const id = teil || Number(params.get('anlage_id'));
  const known = store.first(`SELECT id FROM ${table} WHERE id = ?`, id);
  const planned = <T>(...plans: T[]) => (known ? plans : []);
  return {
    ihtermine: {
      termine1: planned(appointment(-170, 'Wartung', '6 Monate')),
      termine2: teil ? [] : planned(appointment(-9, 'Inspektion', '1 Monat')),
      termine3: planned(appointment(12, 'Wartung', '6 Monate')),
    },
    mangeltermine: planned({ datum: day(-30), bezeichnung: 'Isolierung beschädigt' }),
  };
}

/** What is planned for a record. The portfolio holds no plans: they are made when they are asked for. */
export const recordPlans = {
  getTermine: plansOf,
  checkAnlagenAkt: (request: CallRequest) => activitiesAt('vrk_anlagen', request),
  checkRaeumeAkt: (request: CallRequest) => activitiesAt('vrk_raumbuch', request),
};
