import { recordColumns } from './record-columns';

export const QUICK_CHECK = {
  checks: recordColumns('vrk_raumbuch_quickcheck', {
    sent: 'id special appqc_id typ active offline offline_time offline_user objekt_id bezeichnung begleiter hide cat_first quest_first variant checkbeendigung ergebnis datum user_id ios template_id status vertragshalter fehler maxanzahl annahmezahl',
    onlyReceived: 'online_id akt_id objekt gebaeude elemente qs bewertungohnenull maxpoints stufen',
    neither: 'totf ctaf totu',
  }),
  elements: recordColumns('vrk_raumbuch_quickcheck_detail', {
    sent: 'id quickcheck_id anlage_id raum_id objekt_id gebaeude_id bemerkung begehungsdatum quest_hide cat_last quest_last ergebnis',
    onlyReceived: 'online_id',
    neither: 'mn',
  }),
  answers: recordColumns('vrk_raumbuch_questions', {
    sent: 'id quickcheck_id quickcheckd_id objekt_id raum_id anlage_id quest_id jein punkte bemerkung change hide',
    onlySent: 'id',
    onlyReceived: 'online_id tech_id',
    neither: 'bilder bildernamen sto stohgl',
  }),
};

/** Condition assessments. */
export const ASSESSMENT = {
  assessments: recordColumns('vrk_zustandsbewertung', {
    sent: 'zb_id zb_admin zb_bezeichnung zb_typ zb_datum zb_status cat_first quest_first variante_id template_id jein objekt_id akt_id online_id',
    onlyReceived: 'objekt elemente bewertungohnenull maxpoints stufen noten',
    neither: 'zb_erstellt_von zb_erstellt_am zb_bearbeitet_von zb_zeitstempel totf ctaf totu',
  }),
  elements: recordColumns('vrk_zustandsbewertung_detail', {
    sent: 'zbd_id zb_id objekt_id raum_id anlage_id gebaeude_id zbd_bemerkung',
    neither: 'zbd_ergebnis zbd_datum',
  }),
  answers: recordColumns('vrk_zustandsbewertung_questions', {
    sent: 'zbq_id zb_id zbd_id objekt_id raum_id anlage_id gebaeude_id quest_id jein punkte bemerkung bildernamen hide',
    onlySent: 'zbq_id bildernamen',
    onlyReceived: 'tech_id',
    neither: 'bilder change',
  }),
};

/** Service checks with their three sorts of answers. */
export const SERVICE_CHECK = {
  checks: recordColumns('vrk_audits', {
    sent: 'id cat_last quest_last cat_lastfk quest_lastfk quest_first quest_hide dupname jein pakete_id admin name begleiter objekt_id variant variantfk akt_id auditart vertragspartner bm_typ bm_user bm_festgelegt bm_gab bm_gbis bm_hoehe erstellt online_id rb bb atemp done',
    onlySent:
      'admin begleiter vertragspartner bm_typ bm_user bm_festgelegt bm_gab bm_gbis bm_hoehe erstellt atemp done',
    onlyReceived:
      'stufen maxpoints stufenfk maxpointsfk bewertungohnenull total cta hide relevant relevant_text relevant_color',
    neither: 'pfad',
  }),
  answers: recordColumns('vrk_audit_questions', {
    sent: 'auditid questid jein punkte bemerkung nichtrelevant',
    onlyReceived: 'change',
    neither: 'id bilder bildernamen fail',
  }),
  ofQuestionnaire: recordColumns('vrk_audit_questionsfk', {
    sent: 'auditid questid jein punkte bemerkung',
    onlyReceived: 'change',
    neither: 'id bilder bildernamen fail',
  }),
  ofDuplicates: recordColumns('vrk_audit_questions_dup', {
    sent: 'aid qid jein punkte bemerkung komponente nichtrelevant',
    onlyReceived: 'kid',
    neither: 'id bilder bildernamen fail',
  }),
  /** Doubled categories. */
  duplicates: recordColumns('vrk_audit_questions_dup_cat', {
    sent: 'id name aid ref quest_last app',
    onlySent: 'app',
    onlyReceived: 'mncount',
  }),
};

/** What is rated in a service check. Of the elements only the remark goes up, with each answer. */
export const ROOM_RATING = {
  ratings: recordColumns('vrk_raumbuch_bewertung', {
    onlyReceived: 'id audit_id objekt_id bezeichnung datum offline offline_user offline_time hide',
    neither: 'totf ctaf totu',
  }),
  elements: recordColumns('vrk_raum_reinigung', {
    onlyReceived:
      'aid bewertung_id raum_id begehung begehungsdatum bewertung bemerkung online_id bewertungsfrei malus info mn',
    neither: 'id',
  }),
  answers: recordColumns('vrk_reinigung_questions', {
    sent: 'aid raum_id bewertung_id datum questid jein punkte online_id hfg hide bemerkung',
    neither: 'id bilder bildernamen',
    called: { datum: 'day' },
  }),
};

/** The same for installations and components. */
export const PLANT_RATING = {
  ratings: recordColumns('vrk_anlagen_bewertungen', {
    onlyReceived: 'id audit_id objekt_id typ bezeichnung datum offline offline_user offline_time',
    neither: 'totf ctaf totu',
  }),
  elements: recordColumns('vrk_anlagen_teile_betrieb', {
    onlyReceived:
      'aid bewertung_id teil_id anlage_id bb_begehung bb_begehungsdatum bb_bemerkung bb_bewertung mn online_id',
    neither: 'id',
  }),
  answers: recordColumns('vrk_betrieb_questions', {
    sent: 'aid teil_id anlage_id bewertung_id questid jein punkte online_id hide bemerkung',
    neither: 'id bilder bildernamen',
    called: { teil_id: 'tid' },
  }),
};
