import { Files } from '../app/platform/files';
import type { DbService } from '../app/services/db/db.service';
import type { NewRow } from '../app/services/db/schema';
import { PLACES, recordFolder, type RecordPictures } from '../app/services/elements/kinds';
import { insert } from './rows';

/** The first id that a device gives, in every table: the same number means different things. */
export const A = 1000000;
export const B = A + 1;
export const C = A + 2;

/**
 * An object made on this device and out for data collection: a building, a floor with two rooms, an
 * installation in the second one, a component, and for each of them a field value.
 */
export async function insertPlaces(db: DbService): Promise<void> {
  const speztypen = [...new Set(Object.values(PLACES).map(({ speztyp }) => speztyp))];
  await insert(
    db,
    'vrk_spezifikationen',
    ...speztypen.map((speztyp, i) => ({ id: i + 1, speztyp })),
  );
  await insert(db, 'vrk_objekte', { id: A, name: "O'Hara", kurzname: 'OH', in_bearbeitung: 1 });
  await insert(db, 'vrk_raumbuch_gebaeude', { id: A, objekt_id: A, bezeichnung: 'Altbau' });
  const inBuilding = { objekt_id: A, gebaeude: A };
  await insert(
    db,
    'vrk_raumbuch',
    { ...inBuilding, id: A, bezeichnung: 'Flur', geschoss: C },
    { ...inBuilding, id: B, bezeichnung: 'Heizung', geschoss: C, ks: 7 },
    { ...inBuilding, id: C, bezeichnung: 'Keller' },
  );
  const aks = 'H.1';
  await insert(db, 'vrk_anlagen', {
    id: A,
    objekt_id: A,
    geb_id: A,
    raum_id: B,
    name: 'Kessel',
    aks,
  });
  await insert(db, 'vrk_anlagen_teile', { id: A, anlage_id: A, raum_id: B, bezeichnung: 'Pumpe' });
  for (const { values, speztyp } of Object.values(PLACES)) {
    const spez_id = speztypen.indexOf(speztyp) + 1;
    await insert(db, values, { target_id: A, spez_id, value: speztyp });
  }
}

/** A photo in the folder of its record. */
export async function addPhotoFile(
  files: Files,
  tp: RecordPictures,
  id: number,
  fname: string,
): Promise<string> {
  const pfad = recordFolder(tp, id);
  for (const folder of ['Tarvo', `Tarvo/${tp}`, pfad]) await files.createFolder(folder);
  await files.write(`${pfad}/${fname}`, fname);
  return pfad;
}

/** A photo of a record, as a file in its folder and as a queue row. */
export async function addPhoto(
  db: DbService,
  files: Files,
  tp: RecordPictures,
  id: number,
  given: Partial<NewRow<'bilder_protokoll'>> = {},
): Promise<void> {
  const fname = given.fname ?? `${tp}${id}.jpg`;
  const pfad = await addPhotoFile(files, tp, id, fname);
  await insert(db, 'bilder_protokoll', { tp, pfad, fname, lokalid: id, objekt_id: A, ...given });
}
