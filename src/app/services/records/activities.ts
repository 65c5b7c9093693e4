import { recordColumns } from './record-columns';

/** Of itself an activity only sends its id. */
export const ACTIVITY = recordColumns('vrk_aktivitaeten', {
  onlyReceived:
    'akt_id akt_name akt_besch akt_prio akt_typ akt_startdatum akt_enddatum sort_id akt_reftyp akt_ref akt_refname akt_instandhaltungstyp akt_instandhaltungsrefid akt_instandhaltungsstandort akt_status akt_ergebnis akt_taetigkeitdata rma_id akt_abfolge akt_bearbeiter qcspecial qctyp online_id isbeacon akt_eqbarcodes standort akt_done_by akt_done_by_datum',
  neither: 'akt_appid totf ctaf totu',
});

/** A date of a periodical activity. */
export const TOUR = recordColumns('vrk_aktrm', {
  sent: 'rma_id rma_startdatum rma_besch rma_begr rma_userid',
  onlySent: 'rma_besch rma_begr rma_userid',
  onlyReceived: 'rma_name detail datum rma_enddatum rma_abfolge',
  neither: 'id show',
  called: { rma_besch: 'rmab_bemerkung', rma_begr: 'rmab_begrundung', rma_userid: 'rmab_userid' },
});

export const TASK = recordColumns('vrk_tx', {
  sent: 'tx_id akt_id tx_bearbeiter tx_data tx_typ tx_catfirst tx_user_erstellt tx_datum_erstellt tx_ts tx_status tx_done_by tx_done_by_datum',
  onlySent: 'tx_ts tx_done_by tx_done_by_datum',
  onlyReceived: 'sort_id',
  neither: 'totf ctaf totu',
});

/** They never come down. */
export const TASK_ANSWER = recordColumns('vrk_tx_questions', {
  sent: 'txq_id tx_id txq_quest_id txq_value txq_bemerkung txq_done_by_datum objekt_id anlage_id raum_id teil_id equipment_id',
  neither: 'txq_bt txq_bilder bildernamen',
});
