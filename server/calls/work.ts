import { BadRequest, type CallRequest } from './call.ts';

/** Open activities at whatever has this code. */
function activitiesAt({ store, params, note }: CallRequest) {
  const code = params.get('bc');
  if (!code) throw new BadRequest('the code is missing');
  const akt = store.all(
    `SELECT A.akt_id AS id, akt_name AS name, akt_besch AS besch, akt_startdatum AS datum,
       akt_startdatum AS startdatum, akt_enddatum AS enddatum, 'Aufgabe' AS typ2,
       akt_instandhaltungstyp AS ih, akt_prio AS prio, P.name AS prioname,
       '<b>' || akt_refname || '</b>' AS tkdata, A.isbeacon, A.sort_id
     FROM vrk_aktivitaeten A LEFT JOIN vrk_prioritaeten P ON P.id = akt_prio
     WHERE akt_status = 1 AND akt_eqbarcodes = ? ORDER BY akt_startdatum`,
    code,
  );
  note(`${akt.length} activities`);
  return { akt };
}

export const work = {
  checkAnlagenAkt: activitiesAt,
  checkRaeumeAkt: activitiesAt,

  /** Maintenance and open defects of an installation, or of one of its components. */
  getTermine({ store, params }: CallRequest) {
    const component = Number(params.get('teil_id'));
    const id = component || Number(params.get('anlage_id'));
    const appointments = (when: string) =>
      component
        ? []
        : store.all(
            `SELECT CASE akt_status WHEN 2 THEN akt_done_by_datum ELSE date(akt_enddatum) END
                 AS ultimatum_ist,
               akt_instandhaltungstyp AS typ, 'jährlich' AS interval,
               U.vorname || ' ' || U.name AS bearbeiter
             FROM vrk_aktivitaeten LEFT JOIN vrk_user U ON U.id = akt_bearbeiter
             WHERE akt_instandhaltungsstandort = ? AND ${when} ORDER BY akt_enddatum`,
            id,
          );
    const today = "datetime('now', 'localtime')";
    return {
      ihtermine: {
        termine1: appointments('akt_status = 2'),
        termine2: appointments(`akt_status = 1 AND akt_enddatum < ${today}`),
        termine3: appointments(`akt_status = 1 AND akt_enddatum >= ${today}`),
      },
      mangeltermine: store.all(
        `SELECT date(datum) AS datum, bezeichnung FROM vrk_mangel
         WHERE ${component ? 'teil_id' : 'anlage_id'} = ? AND status < 3 ORDER BY datum`,
        id,
      ),
    };
  },
};
