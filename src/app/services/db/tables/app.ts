import {
  NO_DATETIME,
  datetime,
  int,
  intOrNull,
  key,
  table,
  text,
  textKey,
  textOrNull,
} from './columns.ts';

/** The app's own housekeeping: user row, picture queue, counters, configuration. */
export const appTables = {
  /** The image queue: one row per photo file taken or imported for a record and not yet uploaded. */
  bilder_protokoll: table(2, {
    id: key(),
    fname: textOrNull(''),
    oname: textOrNull(''),
    filepath: textOrNull(''),
    tp: textOrNull(''),
    lokalid: int(0),
    onlineid: int(0),
    objekt_id: int(0),
    itemid: int(0),
    tosend: int(0),
    pfad: textOrNull(),
  }),
  /** The signed-in user: at most one row, replaced as a whole at each sign-in. */
  lokal_users: table(3, {
    username: text(),
    password: text(),
    email: textOrNull(''),
    userid: int(0),
    isadmin: int(0),
    pfad: text(''),
    url: text(),
    accounts: textOrNull(''),
    appv_id: int(0),
    appv_version: text(''),
    module: textOrNull(),
  }),
  /** App versions known to the server, filled by the database download; kept and not read. */
  vrk_appversions: table(1, {
    appv_id: key(),
    appv_version: text(''),
    appv_task: text(''),
    appv_bs: int(0),
  }),
  /** Pairs of measure and service check. */
  lokal_deletedmn: table(2, {
    mid: int(),
    aid: int(),
  }),
  /** An older list of evaluation photos. */
  lokal_bilder: table(2, {
    mid: int(),
    aid: int(),
    frageid: int(0),
    tosend: int(0),
    onlineid: int(0),
    kompid: int(-1),
    typ: textOrNull(''),
    folder: text(),
    modul: text(),
    fname: text(),
  }),
  /** Users of the server account, filled by the database download. */
  vrk_user: table(1, {
    id: key(),
    name: text(),
    vorname: text(),
    qctemplates: textOrNull(),
    status: int(0),
    module: textOrNull(),
  }),
  /** Configuration of the server account as key/value pairs, filled by the database download and loaded into memory by the tool service, which answers "" for a missing key. */
  vrk_config: table(1, {
    key: textKey(),
    value: text(),
  }),
  /** Label layouts for the Bluetooth label printer, filled by the database download. */
  vrk_druckerkonf: table(2, {
    id: key(),
    konfname: textOrNull(),
    blename: textOrNull(),
    aktiv: intOrNull(0),
    zplcode: textOrNull(),
  }),
  /** Local event log (sign-in, database refresh and the like), written by the sync service's log operation. */
  vrk_protokoll: table(0, {
    id: key(),
    user: textOrNull(),
    text: textOrNull(),
    change: datetime(NO_DATETIME),
  }),
  /** Per-table counters of local ids for new records. */
  vrk_lastids: table(2, {
    id: key(),
    tabelle: textOrNull(),
    lastid: int(0),
  }),
  /** Standard names offered for new installations and components, filled by the database download and listed by standardtext. */
  vrk_standardbezeichnungen: table(1, {
    id: key(),
    kat_id: int(0),
    typ: textOrNull(),
    standardtext: textOrNull(),
    user_id: int(0),
  }),
} as const;
