import type { Db } from '../../../../services/db/db.service';
import type { TableName } from '../../../../services/db/schema';
import { qb } from '../../../../services/db/statements';

/** What somebody may have entered while trying the modules, and what the modules keep beside it. */
const WORK: readonly TableName[] = [
  'lokal_notes',
  'vrk_spezifikation_value',
  'vrk_spezifikation_value_mn',
  'vrk_spezifikation_value_geb',
  'vrk_spezifikation_value_objekte',
  'vrk_spezifikation_value_anlagen',
  'vrk_spezifikation_value_bauteile',
  'vrk_spezifikation_value_raum',
  'vrk_stoerung',
  'vrk_stoerungen_spez',
  'vrk_mangel',
  'vrk_mangel_spez',

  'vrk_audittemplate',
  'vrk_variants',
  'vrk_variants_stufen',
  'vrk_massnahmen_katalog',
  'vrk_audits',
  'vrk_audit_questions',
  'vrk_audit_questionsfk',
  'vrk_pakete',
  'vrk_audit_questions_dup',
  'vrk_audit_questions_dup_cat',
  'vrk_massnahmen',
  'lokal_deletedmn',
  'lokal_bilder',
  'vrk_appversions',
  'vrk_anlagen_bewertungen',
  'vrk_anlagen_teile_betrieb',
  'vrk_betrieb_questions',
  'vrk_raumbuch_bewertung',
  'vrk_raum_reinigung',
  'vrk_reinigung_questions',

  'vrk_raumbuch_questions',
  'vrk_raumbuch_quickcheck',
  'vrk_raumbuch_quickcheck_detail',

  'vrk_aktivitaeten',
  'vrk_aktrm',
  'vrk_tx',
  'vrk_tx_questions',

  'vrk_equipment',
  'vrk_equipment_status',
  'vrk_equipment_spez',
  'vrk_equipment_inventur',
  'vrk_equipment_inventur_detail',
  'lokal_marks',

  'vrk_energie',
  'vrk_energie_spez',

  'vrk_zustandsbewertung',
  'vrk_zustandsbewertung_detail',
  'vrk_zustandsbewertung_questions',
  'vrk_spezifikation_value_zb',
];

export async function resetDBdemo(db: Db): Promise<void> {
  await db.querybatch(WORK.map((table) => qb.deleteFrom(table)));
}
