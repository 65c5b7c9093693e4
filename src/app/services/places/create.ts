import { setChanged } from '../codes/stored-codes';
import type { Db, DbService } from '../db/db.service';
import type { NewRow } from '../db/schema';
import { insertMany } from '../db/statements';
import { getlastID } from '../server/ids';

interface NewRoom {
  readonly objekt_id: number;
  readonly bezeichnung: string;
  readonly tech_id: number;
  /** Id of its floor, or a floor that is made with it. */
  readonly geschoss: number | { readonly bezeichnung: string; readonly gebaeude: number };
}

interface NewFloor {
  readonly objekt_id: number;
  readonly gebaeude: number;
  readonly bezeichnung: string;
}

interface NewInstallation {
  readonly objekt_id: number;
  readonly name: string;
  readonly tech_id: number;
  readonly geb_id: number;
}

interface NewComponent {
  readonly bezeichnung: string;
  readonly anlage_id: number;
  readonly tech_id: number;
}

/** Completes with its id. */
export function createBuilding(
  db: DbService,
  building: Omit<NewFloor, 'gebaeude'>,
): Promise<number> {
  return db.transaction((tx) => add(tx, 'vrk_raumbuch_gebaeude', building));
}

/** Completes with its id. */
export function createFloor(db: DbService, floor: NewFloor): Promise<number> {
  return db.transaction((tx) => add(tx, 'vrk_raumbuch', { ...floor, tech_id: 0 }));
}

/** Completes with the ids of the room and of its floor. */
export function createRoom(
  db: DbService,
  { geschoss: floor, ...room }: NewRoom,
): Promise<{ id: number; geschoss: number }> {
  const { objekt_id } = room;
  return db.transaction(async (tx) => {
    const geschoss =
      typeof floor === 'number'
        ? floor
        : await add(tx, 'vrk_raumbuch', { ...floor, objekt_id, tech_id: 0 });
    const id = await add(tx, 'vrk_raumbuch', { ...room, geschoss });
    await tx.querybatch(listed('raeume', id));
    return { id, geschoss };
  });
}

/** Completes with its id. */
export function createInstallation(db: DbService, installation: NewInstallation): Promise<number> {
  return db.transaction(async (tx) => {
    const id = await add(tx, 'vrk_anlagen', { ...installation, anzahl: 1 });
    await tx.querybatch(listed('anlagen', id));
    return id;
  });
}

/** Completes with its id. */
export function createComponent(db: DbService, component: NewComponent): Promise<number> {
  return db.transaction((tx) => add(tx, 'vrk_anlagen_teile', { ...component, anzahl: 1 }));
}

/** Without the mark no list would show that it isn't uploaded, and what is reported on it couldn't go up. */
const listed = (kind: 'raeume' | 'anlagen', id: number) => setChanged(kind, id, 'atRest');

async function add<
  T extends 'vrk_raumbuch_gebaeude' | 'vrk_raumbuch' | 'vrk_anlagen' | 'vrk_anlagen_teile',
>(tx: Db, table: T, row: NewRow<T>): Promise<number> {
  const id = await getlastID(tx, table);
  await tx.querybatch([insertMany(table, [{ ...row, id }])]);
  return id;
}
