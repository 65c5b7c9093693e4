import { knownId } from '../transfer/evaluations/sent-checks';

/** Places are always on the device: those that somebody works on are marked. */
const marked = (table: string) => `SELECT id FROM ${table} WHERE in_bearbeitung = 1`;

/** A changed component marks its installation, which loses the mark while the component goes up. */
const underway = `SELECT anlage_id FROM vrk_anlagen_teile WHERE id IN
  (SELECT record_id FROM lokal_notes WHERE kind = 'teile' AND note = 'underway')`;

/** Others are here because they were taken over, also where nothing was changed in them yet. */
const here = (table: string) => `SELECT online_id FROM ${table}`;

/** With the whole stock here most of it was never locked, and an uploaded item may stay. */
const ofStock = (table: string) => `${here(table)} WHERE online <> 0 OR in_bearbeitung = 1`;

const check = (table: string, key: string) => `SELECT ${knownId(key)} FROM ${table}`;

interface Lock {
  /** Selects the server ids of what is on the device and must not be edited by anybody else meanwhile. */
  readonly needed: string;
  /** Key of what to say when they can't be ended. */
  readonly failed: string;
}

/** The kinds of records that the server lets one user edit at a time, by its names for them. */
export const LOCK_KINDS = {
  objekt: { needed: marked('vrk_objekte'), failed: 'DA.OBJECTS.message5' },
  raeume: { needed: marked('vrk_raumbuch'), failed: 'RAEUME.stilllocked' },
  anlagen: {
    needed: `${marked('vrk_anlagen')} UNION ALL ${underway}`,
    failed: 'ANLAGEN.stilllocked',
  },
  sto: { needed: here('vrk_stoerung'), failed: 'STO.LIST.message5' },
  mgl: { needed: here('vrk_mangel'), failed: 'MANGEL.LIST.message4' },
  ticket: { needed: here('vrk_ticket'), failed: 'TICKET.LIST.message5' },
  mn: { needed: here('vrk_massnahmen'), failed: 'MN.LIST.message8' },
  eq: { needed: ofStock('vrk_equipment'), failed: 'EQUIPMENT.message5' },
  energie: { needed: ofStock('vrk_energie'), failed: 'ENERGIE.message6' },
  akt: { needed: 'SELECT akt_id FROM vrk_aktivitaeten', failed: 'ACTIVITIES.message4' },
  inventur: {
    needed: 'SELECT id FROM vrk_equipment_inventur',
    failed: 'INVENTORY.faillockintentory',
  },
  qc: { needed: check('vrk_raumbuch_quickcheck', 'id'), failed: 'CHECK.unlock' },
  qs: { needed: check('vrk_audits', 'id'), failed: 'QS.unlockmessage' },
  zb: { needed: check('vrk_zustandsbewertung', 'zb_id'), failed: 'ZB.unlock' },
} satisfies Record<string, Lock>;
