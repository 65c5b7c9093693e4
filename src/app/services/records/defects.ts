import { recordColumns } from './record-columns';

export const FAULT = recordColumns('vrk_stoerung', {
  written:
    'anlage_id teil_id raum_id geb_id objekt_id bearbeiter beschreibung datum cdate st_melder st_erfasser st_prioritaet st_anmerkung status create_time create_user edit_time edit_user kat katmain adress_id st_melder2 st_melder2_id quest_id ref_id akt_id',
  sent: 'id anlage_id teil_id raum_id objekt_id online_id bearbeiter beschreibung datum cdate st_massnahme st_melder st_auftraggeber st_erfasser st_prioritaet st_mangel st_anmerkung status create_time create_user edit_time edit_user kat adress_id st_melder2 st_melder2_id bildernamen akt_id quest_id geb_id',
  onlySent: 'bildernamen akt_id quest_id',
  onlyReceived: 'nr katmain ref_id bilder bilderliste',
  neither: 'name st_lv st_raid st_melderab st_melderab_id',
  called: { geb_id: 'gebaeude_id' },
});

export const DEFECT = recordColumns('vrk_mangel', {
  written:
    'objekt_id gebaeude_id anlage_id teil_id raum_id bezeichnung change datum datum_ma status adress_id bemerkung_nf1 bemerkung_nf2 mangeltyp mangeltech_id ersteller_id zb_id qs_id qc_id akt_id mangel_prio anmerkung eskuser1 eskuser2 eskuser3 eskuser4 begruendung',
  notBack: 'ersteller_id zb_id qs_id qc_id',
  sent: 'id anlage_id teil_id raum_id objekt_id gebaeude_id online_id bezeichnung bemerkung_nf1 bemerkung_nf2 create ersteller_id change datum_ma datum tech_id tech_name status name adress_id mangeltyp mangeltech_id bilder bildernamen zb_id qs_id qc_id akt_id mangel_prio eskuser1 eskuser2 eskuser3 eskuser4 anmerkung begruendung',
  onlySent: 'create change name bildernamen akt_id',
  onlyReceived: 'ihtermin bilderliste',
  neither:
    'ref gew_begin gew_ende confirm confirm_time confirm_user nr nr_fix dkm_report dkm_summary',
});

export const TICKET = recordColumns('vrk_ticket', {
  written:
    'typ target objekt_id ref_id kat_id status ticket_prio beschreibung frist ersteller zustaendigkeit',
  sent: 'id online_id typ target objekt_id art zustaendigkeit beschreibung frist status ticket_prio kat_id bildernamen',
  onlySent: 'bildernamen',
  onlyReceived:
    'ticket_source melder_name melder_telefon melder_email ersteller bilder bilderliste',
  neither: 'ref_id',
});

/** Their `id` goes up as `appmn_id`, and `ts` only comes along with an evaluation. */
export const MEASURE = recordColumns('vrk_massnahmen', {
  written:
    'prio ultimatum auftraggeber beauftragter beauftragter2 beauftragter3 beauftragter4 aid mn_art stufe stufe_dup bewertung_id quest_id objekt_id gebaeude_id raum_id anlage_id teil_id beschreibung kommentar kosten ref bearbeiter3 infoan adress_id erstellt done done_by done_by_datum nkt1 nkt2 erledigt erledigt2',
  notBack: 'aid erstellt kommentar',
  sent: 'aid prio mn_art auftraggeber beauftragter beauftragter2 beauftragter3 beauftragter4 ultimatum done done_by done_by_datum nkt1 nkt2 erledigt erledigt2 ref stufe stufe_dup teil_id anlage_id online_id appmn_id bearbeiter3 raum_id objekt_id quest_id kommentar beschreibung kosten erstellt adress_id infoan gebaeude_id bewertung_id',
  onlySent: 'appmn_id',
  onlyReceived: 'id',
  neither: 'ts bilder bildernamen',
});
