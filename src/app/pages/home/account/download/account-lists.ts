import { type ReplyList, replyList } from '../../../../services/db/reply-list';
import type { TableName } from '../../../../services/db/schema';
import {
  BUILDING,
  COMPONENT,
  INSTALLATION,
  OBJECT,
  ROOM,
} from '../../../../services/records/places';

const fromServer = { online_id: 'id' };
const value = 'HELPERS.SPECIFICATIONS.value';

/** Values of user-defined fields; some lists have names of their own for element and field. */
const fieldValues = (
  list: string,
  table: Extract<TableName, `vrk_spezifikation_value_${string}`>,
  names: { target_id?: string; spez_id?: string } = {},
) => replyList(list, table, 'id target_id spez_id value', { ...fromServer, ...names });

/**
 * The whole account as the server sends it, in the order in which it is stored. The texts behind
 * each list say what the user reads once it is done; without any, the ones before stay.
 */
export const ACCOUNT_LISTS: readonly (readonly [ReplyList, ...texts: string[]])[] = [
  [
    replyList(
      'kat',
      'vrk_categories',
      'id level name pos ref spez spezanlagen spezmangel spezraeume',
    ),
    'GENERAL.GENERAL.version',
  ],
  [
    replyList('versions', 'vrk_appversions', 'appv_id appv_version appv_task appv_bs'),
    'GENERAL.GENERAL.questions',
  ],
  [
    replyList(
      'questions',
      'vrk_questions',
      'id ref name kommentar pflicht auswahl typ art pos fotopflicht',
    ),
    'GENERAL.GENERAL.priorities',
  ],
  [
    replyList(
      'prio',
      'vrk_prioritaeten',
      'id name text color standard wertigkeit typ reaktionszeit reaktionseinheit isttermin pos',
    ),
    'GENERAL.GENERAL.conf',
  ],
  [replyList('config', 'vrk_config', 'key value'), 'GENERAL.GENERAL.users'],
  [
    replyList('user', 'vrk_user', 'id vorname name module status qctemplates'),
    'GENERAL.FM.objects',
  ],
  [OBJECT.replyList('obj', fromServer), 'GENERAL.FM.groups'],
  [replyList('objg', 'vrk_objekte_groups', 'id objekt_id g_id'), 'GENERAL.FM.groups'],
  [
    replyList(
      'grp',
      'vrk_groups',
      'id bezeichnung ref user_id typ user_module rechte_allgemein email',
    ),
    'GENERAL.FM.addresses',
  ],
  [replyList('addr', 'vrk_adressen', 'id firma besch'), 'GENERAL.FM.rooms'],
  [ROOM.replyList('raum', fromServer), 'GENERAL.FM.buildings'],
  [BUILDING.replyList('geb', fromServer), 'ANLAGEN.units'],
  [
    INSTALLATION.replyList('anlagen', { ...fromServer, baujahr: { empty: 0 } }),
    'ANLAGEN.components',
  ],
  [
    COMPONENT.replyList('teile', {
      ...fromServer,
      // Servers that know one remark alone mean it for both.
      spez2: { from: ['spez2', 'spez1'] },
    }),
    'HELPERS.SPECIFICATIONS.name',
  ],
  [
    replyList('spez', 'vrk_spezifikationen', 'id name auswahl speztyp typ pos gruppe'),
    'GENERAL.FM.templates',
  ],
  [
    replyList(
      'auts',
      'vrk_audittemplate',
      'id name data quest_first modul special fragenkatalog relevant relevant_text relevant_color',
    ),
    'GENERAL.FM.variant',
  ],
  [
    replyList('vari', 'vrk_variants', 'id maxpoints owner name content stufen_id stufen_noten'),
    'GENERAL.FM.variant',
    '2',
  ],
  [
    replyList(
      'vari2',
      'vrk_variants_stufen',
      'stufen_id stufen_name stufen_value stufen_maxpoints stufen_noten',
    ),
    'GENERAL.GENERAL.destinations',
  ],
  [
    replyList(
      'sort',
      'vrk_standorte',
      'sort_id sort_name sort_typ sort_uuid sort_hersteller sort_aktdatum sort_ausdatum sort_ratio sort_kommentare sort_standort sort_status sort_gpslat sort_gpslon sort_geolocation objekt_id objekt_name sort_minor sort_major',
    ),
    'REGIS',
  ],
  [
    replyList('regis', 'vrk_regis', 'bezeichnung level ref', { regisfacid: 'id' }),
    value,
    'ANLAGEN.components',
  ],
  [
    fieldValues('spezb', 'vrk_spezifikation_value_bauteile', {
      target_id: 'teil_id',
      spez_id: 'spez',
    }),
    value,
    'GENERAL.FM.rooms',
  ],
  [
    fieldValues('spezr', 'vrk_spezifikation_value_raum', { target_id: 'raum_id' }),
    value,
    'ANLAGEN.units',
  ],
  [fieldValues('speza', 'vrk_spezifikation_value_anlagen')],
  [replyList('dataeqs', 'vrk_equipment_status', 'id bezeichnung')],
  [
    replyList('datadrucker', 'vrk_druckerkonf', 'id konfname blename zplcode'),
    'GENERAL.PRINTER.name',
  ],
  [replyList('dataekostenstellen', 'vrk_kostenstellen', 'id bezeichnung'), 'QS.tips'],
  [
    replyList('tipps', 'vrk_questions_tipps', 'id quest_id name beschreibung files'),
    value,
    'GENERAL.FM.buildings',
  ],
  [fieldValues('spezgeb', 'vrk_spezifikation_value_geb'), value, 'GENERAL.FM.objects'],
  [fieldValues('spezo', 'vrk_spezifikation_value_objekte'), 'QS.tips'],
  [
    replyList('ticketkatalog', 'vrk_ticket_katalog', 'id kat_id standardtext user_id'),
    'TICKET.ticketkatalog',
  ],
  [
    replyList('sb', 'vrk_standardbezeichnungen', 'id kat_id typ standardtext user_id'),
    'ANLAGEN.standarddenominations',
  ],
];
