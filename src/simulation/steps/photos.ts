import { TestBed } from '@angular/core/testing';

import { DbService } from '../../app/services/db/db.service';
import { type ElementKind, ELEMENTS } from '../../app/services/elements/kinds';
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

/** Where a record's photos can be of several kinds. */
const FOLDERS: { readonly [kind in ElementKind]?: (row: never) => string } = {
  stoerungen: faultPictures,
  mangel: defectPictures,
  massnahmen: measurePictures,
};

/** A photo is a change of these. */
const MARKED = ['raeume', 'anlagen', 'teile', 'equipment'] as const;

/** A photo of a record, as the camera's page takes it. */
export async function takePhoto(sim: Simulation, kind: ElementKind, { id, online_id, name }: Copy) {
  const sql = `SELECT * FROM ${kindOf(kind).table} WHERE id = ?`;
  const [row] = await sim.device.rows<Row>(sql, id);
  const ofCheck = row['akt_id'] || row['ref_id'] || row['qc_id'] || row['zb_id'];
  const owner = {
    pfad: FOLDERS[kind]?.(row as never) ?? ELEMENTS[kind].bilder[0],
    id,
    onlineid: online_id ?? 0,
    objekt_id: kind === 'massnahmen' ? row['aid'] : ofCheck || (row['objekt_id'] ?? 0),
    itemid: (kind === 'stoerungen' ? row['raum_id'] : row['target']) ?? 0,
  } as PictureOwner;
  await photograph(sim, recordsIn(name)[0], owner, async (pictures) => {
    await writeCount(TestBed.inject(DbService), owner, pictures);
    const marked = MARKED.find((each) => each === kind);
    if (marked) await TestBed.inject(ChangeMarks).mark(marked, id);
  });
}

/** Takes it for any owner, and has the page count the owner's photos. */
export async function photograph(
  sim: Simulation,
  nr: number,
  owner: PictureOwner,
  count: (pictures: readonly Picture[]) => Promise<unknown>,
): Promise<void> {
  const photo = sim.book.photo(nr, sim.device.name);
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
