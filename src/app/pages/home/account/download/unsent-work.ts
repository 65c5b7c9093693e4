import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../../services/db/db.service';
import type { TableName } from '../../../../services/db/schema';
import type { SentKind } from '../../../../services/elements/kinds';
import { AHEAD, NEW, OBJECT_OF, OUT, UNSENT } from '../../../../services/elements/upload-state';
import { type CheckRecord, CHECKS } from '../../../../services/evaluation/checks/checks';
import { FLOOR_PHOTOS } from '../../../../services/pictures/kinds';
import { foundIn } from '../../../../services/transfer/evaluations/findings';
import { waiting } from '../../../../services/transfer/evaluations/waiting';
import { formNames, leftForms } from '../../../../services/unfinished/left-forms';
import { type LookedAt, untouched } from './untouched';

interface Work {
  readonly table: TableName;
  /** Key of what users call such records. */
  readonly name: string;
  /** Which of them the server hasn't got yet; without it all, because they leave with their upload. */
  readonly unsent?: string;
  /** The others count where it is asked whether anything is here: no download brings them again. */
  readonly stock?: true;
  /** Only a comparison tells which of them are the others. */
  readonly compared?: LookedAt;
  /**
   * Routes of the lists where such work goes up, each with a condition for what it sends. The first one
   * that sends some of it opens.
   */
  readonly lists?: readonly (readonly [route: string, sends: string])[];
}

const CHECK_LISTS: Record<CheckRecord, string> = {
  quickcheck: 'QcListePage',
  servicecheck: 'QsListePage',
  zustandsbewertung: 'ZbListePage',
};

/** The check of an activity goes up with that. */
const listsOf = (record: CheckRecord) =>
  record === 'zustandsbewertung'
    ? ([[CHECK_LISTS[record], 'true']] as const)
    : ([
        [CHECK_LISTS[record], '(akt_id IN (SELECT akt_id FROM vrk_aktivitaeten)) IS NOT 1'],
        ['AktListePage', 'true'],
      ] as const);

/** What was found in an evaluation goes up with that. */
const withCheck = (kind: 'massnahmen' | 'mangel') =>
  (Object.keys(CHECK_LISTS) as CheckRecord[]).flatMap((record) => {
    const { table, key } = CHECKS[record];
    return listsOf(record).map(([list, which]) => {
      const those = `evaluation IN (SELECT ${key} FROM ${table} WHERE ${which})`;
      return [list, `id IN (SELECT id FROM (${foundIn(record, kind)}) WHERE ${those})`] as const;
    });
  });

/** An object that is out takes along what lies in it. */
const withObject = (kind: keyof typeof OBJECT_OF) =>
  ['DaObjektePage', `${OBJECT_OF[kind]} IN ${OUT}`] as const;
const MARKED = 'in_bearbeitung = 1';

const all = (table: TableName, name: string, route: string): Work => ({
  table,
  name,
  lists: [[route, 'true']],
});

const compared = (kind: LookedAt) => ({ stock: true, compared: kind }) as const;

/** By kind, in the order in which users read it. */
const WORK_OF: Record<SentKind | 'etagen' | 'akt' | 'bilder', Work> = {
  objekte: {
    table: 'vrk_objekte',
    name: 'GENERAL.FM.objects',
    unsent: AHEAD.objekte,
    lists: [['DaObjektePage', 'true']],
  },
  gebaeude: {
    table: 'vrk_raumbuch_gebaeude',
    name: 'GENERAL.FM.buildings',
    unsent: NEW,
    lists: [withObject('gebaeude')],
  },
  etagen: {
    table: 'vrk_raumbuch',
    name: 'GENERAL.FM.floors',
    unsent: `geschoss = 0 AND ${UNSENT.raeume}`,
    lists: [withObject('raeume')],
  },
  raeume: {
    table: 'vrk_raumbuch',
    name: 'GENERAL.FM.rooms',
    unsent: `geschoss > 0 AND ${UNSENT.raeume}`,
    lists: [['RListePage', MARKED], withObject('raeume')],
  },
  anlagen: {
    table: 'vrk_anlagen',
    name: 'ANLAGEN.units',
    unsent: UNSENT.anlagen,
    lists: [['AnListePage', MARKED], withObject('anlagen')],
  },
  // changed ones count as their installation
  teile: {
    table: 'vrk_anlagen_teile',
    name: 'ANLAGEN.components',
    unsent: NEW,
    lists: [
      ['AnListePage', `anlage_id IN (SELECT id FROM vrk_anlagen WHERE ${MARKED})`],
      withObject('teile'),
    ],
  },
  stoerungen: {
    ...all('vrk_stoerung', 'STO.malfunctions', 'MstStoPage'),
    ...compared('stoerungen'),
  },
  mangel: {
    table: 'vrk_mangel',
    name: 'MANGEL.defects',
    lists: [
      ['MstMglPage', `id NOT IN (SELECT id FROM (${waiting('mangel')}))`],
      ...withCheck('mangel'),
    ],
    ...compared('mangel'),
  },
  ticket: { ...all('vrk_ticket', 'TICKET.tickets', 'MstTicketPage'), ...compared('ticket') },
  massnahmen: {
    table: 'vrk_massnahmen',
    name: 'MN.measures',
    lists: [['MnListePage', "mn_art = 'Standart'"], ...withCheck('massnahmen')],
    ...compared('massnahmen'),
  },
  akt: all('vrk_aktivitaeten', 'ACTIVITIES.activities', 'AktListePage'),
  servicecheck: { table: 'vrk_audits', name: 'QS.title', lists: listsOf('servicecheck') },
  quickcheck: {
    table: 'vrk_raumbuch_quickcheck',
    name: 'CHECK.title',
    lists: listsOf('quickcheck'),
  },
  zustandsbewertung: {
    table: 'vrk_zustandsbewertung',
    name: 'ZB.title',
    lists: listsOf('zustandsbewertung'),
  },
  equipment: {
    ...all('vrk_equipment', 'EQUIPMENT.equipments', 'EqListePage'),
    unsent: UNSENT.equipment,
    stock: true,
  },
  inventur: all('vrk_equipment_inventur', 'INVENTORY.inventories', 'IListePage'),
  energie: {
    ...all('vrk_energie', 'ENERGIE.datacollector', 'EnListePage'),
    unsent: UNSENT.energie,
    stock: true,
  },
  bilder: {
    table: 'bilder_protokoll',
    name: 'REGISTER.photos',
    unsent: `tp IS NOT '${FLOOR_PHOTOS}'`,
  },
};
const WORK = Object.values(WORK_OF);

const OF_FLOORS: Work = {
  table: 'bilder_protokoll',
  name: 'HOME.ACCOUNT.floorphotos',
  unsent: `tp = '${FLOOR_PHOTOS}'`,
};

interface Which {
  readonly floorPhotos?: boolean;
}

const kinds = ({ floorPhotos = true }: Which = {}) => (floorPhotos ? [...WORK, OF_FLOORS] : WORK);

/**
 * Is there anything on the device that the server hasn't got yet? Photos of floors never go up, so
 * whoever asks for an upload leaves them out.
 */
export async function checkData(db: Db, which?: Which): Promise<boolean> {
  const conditions = kinds(which).map(
    ({ table, unsent = 'true', stock }) =>
      `EXISTS (SELECT 1 FROM ${table} WHERE ${stock ? 'true' : unsent})`,
  );
  const { rows } = await db.query<{ found: number }>({
    sql: `SELECT ${conditions.join(' OR ')} AS found`,
    parameters: [],
  });
  return rows[0].found === 1;
}

export interface Unsent {
  /** Key of the text that names them. */
  readonly name: string;
  readonly count: number;
  /** Route of the list where it goes up; without one no list sends it. */
  readonly list: string | null;
}

/** How much there is of each kind; kinds without any are left out. */
export function unsentWork(db: Db, which?: Which): Promise<Unsent[]> {
  return counted(db, kinds(which), (unsent) => unsent);
}

async function counted(
  db: Db,
  kinds: readonly Work[],
  where: (unsent: string) => string,
): Promise<Unsent[]> {
  const parameters: string[] = [];
  const counts: string[] = [];
  for (const { table, name, unsent = 'true', compared, lists = [] } of kinds) {
    if (compared) parameters.push(JSON.stringify(await untouched(db, compared)));
    const which = compared ? 'id NOT IN (SELECT value FROM json_each(?))' : unsent;
    counts.push(`SELECT '${name}' AS name, count(*) AS count, CASE WHEN false THEN ''
      ${lists.map(([route, sends]) => `WHEN total(${sends}) > 0 THEN '${route}'`).join(' ')}
      END AS list FROM ${table} WHERE ${where(which)}`);
  }
  const { rows } = await db.query<Unsent>({ sql: counts.join(' UNION ALL '), parameters });
  return rows.filter(({ count }) => count > 0);
}

/** Records of the server that hold nothing from here, but that no download of the account brings again. */
export async function unchangedStock(db: Db): Promise<Unsent[]> {
  return counted(
    db,
    WORK.filter(({ stock }) => stock),
    (unsent) => `(${unsent}) IS NOT TRUE`,
  );
}

/** For the question before all of it goes, with what was typed and never saved. Empty where there is none. */
export async function lossOf(
  db: Db,
  translate: TranslateService,
  why = 'HOME.ACCOUNT.unsentlost',
): Promise<string> {
  const forms = formNames(translate, await leftForms(db).catch(() => []));
  const typed = forms && `<b>${translate.instant('UNFINISHED.lost')}</b><br>${forms}`;
  // Work that can't be counted may be there all the same.
  const work = await unsentWork(db).catch(() => undefined);
  if (work && !work.length) return typed;
  const text = `<b>${translate.instant(why)}</b>`;
  const unsent = work ? `${text}<br>${unsentNames(work, translate)}` : text;
  return [unsent, typed].filter(Boolean).join('<br><br>');
}

/** Such as "Räume (3), Fotos (12)". */
function unsentNames(work: readonly Unsent[], translate: TranslateService): string {
  return work.map(({ name, count }) => `${translate.instant(name)}\u00a0(${count})`).join(', ');
}
