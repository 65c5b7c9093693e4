import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../../services/db/db.service';
import type { TableName } from '../../../../services/db/schema';
import { AHEAD, NEW, UNSENT } from '../../../../services/elements/upload-state';
import { FLOOR_PHOTOS } from '../../../../services/pictures/kinds';

interface Work {
  readonly table: TableName;
  /** Key of what users call such records. */
  readonly name: string;
  /** Which of them the server hasn't got yet; without it all, because they leave with their upload. */
  readonly unsent?: string;
  /** The others count where it is asked whether anything is here: no download brings them again. */
  readonly stock?: true;
}

const WORK: readonly Work[] = [
  { table: 'vrk_objekte', name: 'GENERAL.FM.objects', unsent: AHEAD.objekte },
  { table: 'vrk_raumbuch_gebaeude', name: 'GENERAL.FM.buildings', unsent: NEW },
  { table: 'vrk_raumbuch', name: 'GENERAL.FM.floors', unsent: `geschoss = 0 AND ${UNSENT.raeume}` },
  { table: 'vrk_raumbuch', name: 'GENERAL.FM.rooms', unsent: `geschoss > 0 AND ${UNSENT.raeume}` },
  { table: 'vrk_anlagen', name: 'ANLAGEN.units', unsent: UNSENT.anlagen },
  // changed ones count as their installation
  { table: 'vrk_anlagen_teile', name: 'ANLAGEN.components', unsent: NEW },
  { table: 'vrk_stoerung', name: 'STO.malfunctions' },
  { table: 'vrk_mangel', name: 'MANGEL.defects' },
  { table: 'vrk_ticket', name: 'TICKET.tickets' },
  { table: 'vrk_massnahmen', name: 'MN.measures' },
  { table: 'vrk_aktivitaeten', name: 'ACTIVITIES.activities' },
  { table: 'vrk_audits', name: 'QS.title' },
  { table: 'vrk_raumbuch_quickcheck', name: 'CHECK.title' },
  { table: 'vrk_zustandsbewertung', name: 'ZB.title' },
  { table: 'vrk_equipment', name: 'EQUIPMENT.equipments', unsent: UNSENT.equipment, stock: true },
  { table: 'vrk_equipment_inventur', name: 'INVENTORY.inventories' },
  { table: 'vrk_energie', name: 'ENERGIE.datacollector', unsent: UNSENT.energie, stock: true },
  { table: 'bilder_protokoll', name: 'REGISTER.photos', unsent: `tp IS NOT '${FLOOR_PHOTOS}'` },
];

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
  const counts = kinds.map(
    ({ table, name, unsent = 'true' }) =>
      `SELECT '${name}' AS name, count(*) AS count FROM ${table} WHERE ${where(unsent)}`,
  );
  const { rows } = await db.query<Unsent>({ sql: counts.join(' UNION ALL '), parameters: [] });
  return rows.filter(({ count }) => count > 0);
}

/** Records of the server that nobody has changed, but that no download of the account brings again. */
export async function unchangedStock(db: Db): Promise<Unsent[]> {
  return counted(
    db,
    WORK.filter(({ stock }) => stock),
    (unsent) => `(${unsent}) IS NOT TRUE`,
  );
}

/** For the question before all of it goes. Empty where there is none. */
export async function lossOf(
  db: Db,
  translate: TranslateService,
  why = 'HOME.ACCOUNT.unsentlost',
): Promise<string> {
  // Work that can't be counted may be there all the same.
  const work = await unsentWork(db).catch(() => undefined);
  if (work && !work.length) return '';
  const text = `<b>${translate.instant(why)}</b>`;
  return work ? `${text}<br>${named(work, translate)}` : text;
}

/** Such as "Räume (3), Fotos (12)". */
export function named(work: readonly Unsent[], translate: TranslateService): string {
  return work.map(({ name, count }) => `${translate.instant(name)}\u00a0(${count})`).join(', ');
}
