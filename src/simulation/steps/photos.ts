import { TestBed } from '@angular/core/testing';

import { DbService } from '../../app/services/db/db.service';
import { type PictureOwner } from '../../app/services/pictures/kinds';
import { writeCount } from '../../app/services/pictures/owner-count';
import { type Picture, picturePath } from '../../app/services/pictures/queue';
import { Pictures } from '../../app/services/pictures/pictures.service';
import {
  defectPictures,
  faultPictures,
  measurePictures,
} from '../../app/services/pictures/record-pictures';
import { ChangeMarks } from '../../app/services/places/register/change-marks.service';
import { recordsIn } from '../book';
import { kindOf } from '../kinds';
import type { Copy, Simulation } from '../simulation';

type Row = Readonly<Record<string, number>>;

const FOLDERS: Readonly<Record<string, string | ((row: never) => string)>> = {
  stoerungen: faultPictures,
  mangel: defectPictures,
  massnahmen: measurePictures,
  ticket: 'ticketbilder',
  equipment: 'eqbilder',
};

/** A photo of a record, as the camera's page takes it. */
export async function takePhoto(sim: Simulation, kind: string, { id, online_id, name }: Copy) {
  const sql = `SELECT * FROM ${kindOf(kind).table} WHERE id = ?`;
  const [row] = await sim.device.rows<Row>(sql, id);
  const folder = FOLDERS[kind] ?? kind;
  const ofCheck = row['akt_id'] || row['ref_id'] || row['qc_id'] || row['zb_id'];
  const owner = {
    pfad: typeof folder === 'string' ? folder : folder(row as never),
    id,
    onlineid: online_id ?? 0,
    objekt_id: kind === 'massnahmen' ? row['aid'] : ofCheck || (row['objekt_id'] ?? 0),
    itemid: (kind === 'stoerungen' ? row['raum_id'] : row['target']) ?? 0,
  } as PictureOwner;
  await photograph(sim, recordsIn(name)[0], owner, async (pictures) => {
    await writeCount(TestBed.inject(DbService), owner, pictures);
    if (!(kind in FOLDERS) || kind === 'equipment')
      await TestBed.inject(ChangeMarks).mark(kind as 'anlagen', id);
  });
}

/** Takes it for any owner, and has the page count the owner's photos. */
export async function photograph(
  sim: Simulation,
  nr: number,
  owner: PictureOwner,
  count: (pictures: readonly Picture[]) => Promise<unknown>,
): Promise<void> {
  const photo = sim.book.photo(nr);
  sim.note(`  takes ${photo.name} of r${nr}: ${owner.pfad} ${owner.id}`);
  await sim.survives(async () => {
    const pictures = TestBed.inject(Pictures);
    try {
      await pictures.add(owner, new Blob([photo.name]), photo.name);
      photo.stored = true;
      await count(await pictures.list(owner));
    } catch (error) {
      sim.note(`  no photo: ${error}`);
    }
  });
  // whoever is asked to send one whose file never came to be is told that it is missing
  const queued = 'SELECT * FROM bilder_protokoll WHERE fname = ?';
  for (const row of await sim.device.rows<Picture>(queued, photo.name))
    photo.stored ||= await sim.device.files.entry(picturePath(row)).then(
      () => true,
      () => false,
    );
}
