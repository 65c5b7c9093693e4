import { day } from '../portfolio/day.ts';
import { OPEN } from './activities.ts';
import type { CallRequest } from './call.ts';
import { SCANNED, type Scanned, scannedId, scannedTimes } from './scanned-activities.ts';

const appointment = (offset: number, typ: string, interval: string) => ({
  ultimatum_ist: day(offset),
  typ,
  interval,
  bearbeiter: 'Krause, Petra',
});

/**
 * One activity from this morning on, for what has a code; unknown codes have none. It is offered until
 * it is done or somebody else has it.
 */
function activitiesAt(typ: Scanned, { store, account, params }: CallRequest) {
  const found = store.all<{ id: number }>(
    'SELECT id FROM server_elements WHERE typ = ? AND barcode = ?',
    typ,
    params.get('bc'),
  );
  const taken = store.all<{ akt_id: number }>(
    `SELECT akt_id FROM vrk_aktivitaeten WHERE NOT (${OPEN})`,
    account.id,
  );
  const gone = new Set(taken.map(({ akt_id }) => akt_id));
  const { akt_startdatum, akt_enddatum } = scannedTimes();
  return {
    akt: found
      .filter(({ id }) => !gone.has(scannedId(typ, id)))
      .map(({ id }) => ({
        id: scannedId(typ, id),
        name: SCANNED.akt_name,
        besch: SCANNED.akt_besch,
        datum: day(0),
        startdatum: akt_startdatum,
        enddatum: akt_enddatum,
        typ2: SCANNED.akt_instandhaltungstyp,
        ih: 0,
        prio: SCANNED.akt_prio,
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
  checkAnlagenAkt: (request: CallRequest) => activitiesAt('anlage', request),
  checkRaeumeAkt: (request: CallRequest) => activitiesAt('raum', request),
};
