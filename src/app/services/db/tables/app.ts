import type { Note } from '../../elements/notes.ts';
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
  /** The photos that the server hasn't got yet. */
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
  /** The signed-in user: one row at most. */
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
  /** App versions known to the server; nothing reads them. */
  vrk_appversions: table(1, {
    appv_id: key(),
    appv_version: text(''),
    appv_task: text(''),
    appv_bs: int(0),
  }),
  /** Nothing fills it. */
  lokal_deletedmn: table(2, {
    mid: int(),
    aid: int(),
  }),
  /** Nothing fills it; photos are in `bilder_protokoll`. */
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
  /** Users of the account. */
  vrk_user: table(1, {
    id: key(),
    name: text(),
    vorname: text(),
    qctemplates: textOrNull(),
    status: int(0),
    module: textOrNull(),
  }),
  /** The account's configuration. */
  vrk_config: table(1, {
    key: textKey(),
    value: text(),
  }),
  /** Label layouts; `aktiv` marks the one chosen on this device. */
  vrk_druckerkonf: table(2, {
    id: key(),
    konfname: textOrNull(),
    blename: textOrNull(),
    aktiv: intOrNull(0),
    zplcode: textOrNull(),
  }),
  /** Event log of this device. */
  vrk_protokoll: table(0, {
    id: key(),
    user: textOrNull(),
    text: textOrNull(),
    change: datetime(NO_DATETIME),
  }),
  /**
   * What guards single records beside their own columns (`elements/notes.ts`): the kind as uploads name
   * it, and the id that the record has here.
   */
  lokal_notes: table(2, {
    kind: text(),
    record_id: int(),
    note: text<Note>(),
  }),
  /**
   * What somebody has typed in forms and not saved: all that an app leaves which the system ends
   * (`services/unfinished/`). No download of the account touches it.
   */
  lokal_unfinished: table(3, {
    id: key(),
    /** Which form it was: of the page with this route, and of this record. */
    page: text(),
    kind: text(),
    record_id: int(0),
    name: text(''),
    objekt_id: int(0),
    gebaeude_id: int(0),
    geschoss: int(0),
    raum_id: int(0),
    anlage_id: int(0),
    teil_id: int(0),
    opened: text(),
    entries: text(),
    /** Which run of the app has stored it. */
    hidden_at: int(),
  }),
  /**
   * What the server keeps from others for this device, by account and server id. It is about the server,
   * so it outlives all that happens to the data here, and goes into no backup.
   */
  lokal_locks: table(0, {
    url: text(),
    userid: int(),
    typ: text(),
    online_id: int(),
    /** The server has answered the request to lock it, and nobody has asked for the end since. */
    answered: int(0),
  }),
  /** The last id handed out on this device, by table. */
  vrk_lastids: table(2, {
    id: key(),
    tabelle: textOrNull(),
    lastid: int(0),
  }),
  /** Names offered for new installations and components. */
  vrk_standardbezeichnungen: table(1, {
    id: key(),
    kat_id: int(0),
    typ: textOrNull(),
    standardtext: textOrNull(),
    user_id: int(0),
  }),
} as const;
