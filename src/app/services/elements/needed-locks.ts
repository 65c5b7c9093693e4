import type { LockKind } from '../server/locks';

/** Places are always on the device: those that somebody works on are marked. */
const marked = (table: string) => `SELECT id FROM ${table} WHERE in_bearbeitung = 1`;

/** Others are here because they were taken over, also where nothing was changed in them yet. */
const here = (table: string) => `SELECT online_id FROM ${table}`;

/** With the whole stock here most of it was never locked, and an uploaded item may stay. */
const ofStock = (table: string) => `${here(table)} WHERE online <> 0 OR in_bearbeitung = 1`;

/** One of which something still waits here has the id that its upload gave it, as a negative number. */
const check = (table: string, key: string) =>
  `SELECT iif(online_id < 0, -online_id, ${key}) FROM ${table}`;

/** Selects the server ids of what is on the device and must not be edited by anybody else meanwhile. */
export const NEEDED: Readonly<Record<LockKind, string>> = {
  objekt: marked('vrk_objekte'),
  raeume: marked('vrk_raumbuch'),
  // a changed component marks its installation, which loses the mark while the component goes up
  anlagen: `${marked('vrk_anlagen')} UNION ALL SELECT anlage_id FROM vrk_anlagen_teile WHERE id IN
    (SELECT record_id FROM lokal_notes WHERE kind = 'teile' AND note = 'underway')`,
  sto: here('vrk_stoerung'),
  mgl: here('vrk_mangel'),
  ticket: here('vrk_ticket'),
  mn: here('vrk_massnahmen'),
  eq: ofStock('vrk_equipment'),
  energie: ofStock('vrk_energie'),
  akt: 'SELECT akt_id FROM vrk_aktivitaeten',
  inventur: 'SELECT id FROM vrk_equipment_inventur',
  qc: check('vrk_raumbuch_quickcheck', 'id'),
  qs: check('vrk_audits', 'id'),
  zb: check('vrk_zustandsbewertung', 'zb_id'),
};
