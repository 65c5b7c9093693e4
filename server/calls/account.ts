import { type CallRequest, idList } from './call.ts';
import { FIELD_VALUES, PLACES, list, rowsBut } from './lists.ts';

/** The whole account, one list for each table that the device fills from it. */
const ACCOUNT = {
  kat: list('vrk_categories', [
    'id',
    'level',
    'name',
    'pos',
    'ref',
    'spez',
    'spezanlagen',
    'spezmangel',
    'spezraeume',
  ]),
  versions: list('vrk_appversions', ['appv_id', 'appv_version', 'appv_task', 'appv_bs']),
  questions: list('vrk_questions', [
    'id',
    'ref',
    'name',
    'kommentar',
    'pflicht',
    'auswahl',
    'typ',
    'art',
    'pos',
    'fotopflicht',
  ]),
  prio: list('vrk_prioritaeten', [
    'id',
    'name',
    'text',
    'color',
    'standard',
    'wertigkeit',
    'typ',
    'reaktionszeit',
    'reaktionseinheit',
    'isttermin',
    'pos',
  ]),
  config: list('vrk_config', ['key', 'value']),
  user: list('vrk_user', ['id', 'vorname', 'name', 'module', 'status', 'qctemplates']),
  obj: list('vrk_objekte', [
    'id',
    'adress_id',
    'name',
    'kurzname',
    'admin',
    'pdf_protection',
    'showwatermark',
    'module',
    'archiv',
    'sibling',
    'kv',
    'pos',
    'qc',
    'qs',
  ]),
  objg: list('vrk_objekte_groups', ['id', 'objekt_id', 'g_id']),
  grp: list('vrk_groups', [
    'id',
    'bezeichnung',
    'ref',
    'user_id',
    'typ',
    'user_module',
    'rechte_allgemein',
    'email',
  ]),
  addr: list('vrk_adressen', ['id', 'firma', 'besch']),
  ...PLACES,
  spez: list('vrk_spezifikationen', ['id', 'name', 'auswahl', 'speztyp', 'typ', 'pos', 'gruppe']),
  auts: list('vrk_audittemplate', [
    'id',
    'name',
    'data',
    'quest_first',
    'modul',
    'special',
    'fragenkatalog',
    'relevant',
    'relevant_text',
    'relevant_color',
  ]),
  vari: list('vrk_variants', [
    'id',
    'maxpoints',
    'owner',
    'name',
    'content',
    'stufen_id',
    'stufen_noten',
  ]),
  vari2: list('vrk_variants_stufen', [
    'stufen_id',
    'stufen_name',
    'stufen_value',
    'stufen_maxpoints',
    'stufen_noten',
  ]),
  sort: list('vrk_standorte', [
    'sort_id',
    'sort_name',
    'sort_typ',
    'sort_uuid',
    'sort_hersteller',
    'sort_aktdatum',
    'sort_ausdatum',
    'sort_ratio',
    'sort_kommentare',
    'sort_standort',
    'sort_status',
    'sort_gpslat',
    'sort_gpslon',
    'sort_geolocation',
    'objekt_id',
    'objekt_name',
    'sort_minor',
    'sort_major',
  ]),
  regis: list('vrk_regis', ['bezeichnung', 'level', 'ref'], { id: 'regisfacid' }),
  ...FIELD_VALUES,
  dataeqs: list('vrk_equipment_status', ['id', 'bezeichnung']),
  datadrucker: list('vrk_druckerkonf', ['id', 'konfname', 'blename', 'zplcode']),
  dataekostenstellen: list('vrk_kostenstellen', ['id', 'bezeichnung']),
  tipps: list('vrk_questions_tipps', ['id', 'quest_id', 'name', 'beschreibung', 'files']),
  ticketkatalog: list('vrk_ticket_katalog', ['id', 'kat_id', 'standardtext', 'user_id']),
  sb: list('vrk_standardbezeichnungen', ['id', 'kat_id', 'typ', 'standardtext', 'user_id']),
};

export const account = {
  testConnection({ account }: CallRequest) {
    return { verified: 'ok', id: account.id };
  },

  /** Leaves out what the device names in `ids`: it keeps its own copies of these records. */
  loadDB({ store, account, data, note }: CallRequest) {
    const kept = (data['ids'] ?? {}) as Record<string, unknown>;
    const reply = Object.fromEntries(
      Object.entries(ACCOUNT).map(([key, each]) => [
        key,
        rowsBut(store, each, idList(kept[each.table] ?? [])),
      ]),
    );
    reply['config']!.push({ key: 'issysadmin', value: account.systemAdmin ? '1' : '0' });
    note(`${reply['anlagen']!.length} installations, ${reply['raum']!.length} floors and rooms`);
    return reply;
  },
};
