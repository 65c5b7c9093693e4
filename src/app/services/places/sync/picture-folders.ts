import { inject, Injectable } from '@angular/core';

import { Files } from '../../../platform/files';
import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { type ManyRows, qb } from '../../db/statements';
import { PLACE_KINDS, PLACES, recordFolder, type RecordPictures } from '../../elements/kinds';
import { log } from '../../log';
import { FIRST_LOCAL_ID } from '../../server/ids';

type Photo = Row<'bilder_protokoll'>;

/** Photos that stay on the device follow their record into the folder of its new id. */
@Injectable({ providedIn: 'root' })
export class PictureFolders {
  readonly #db = inject(DbService);
  readonly #files = inject(Files);

  /**
   * Never fails: a photo that can't be moved stays in the old folder, where its queue row finds it,
   * until the next time.
   */
  async checkBilderStruktur(): Promise<void> {
    try {
      const { rows } = await this.#db.query(
        qb
          .selectFrom('bilder_protokoll')
          .selectAll()
          .where('tp', 'in', KINDS)
          .where('onlineid', '>', 0)
          // what is due is found where it lies
          .where('tosend', '=', 0)
          .whereRef('lokalid', '!=', 'onlineid')
          // records that had to give up their id are the highest: they leave its folder first
          .orderBy('onlineid', 'desc'),
      );
      if (!rows.length) return;
      const moves = new Map<string, Photo[]>();
      for (const photo of rows) {
        const move = `${photo.tp} ${photo.lokalid} ${photo.onlineid}`;
        moves.set(move, [...(moves.get(move) ?? []), photo]);
      }
      const moved: Photo[] = [];
      for (const photos of moves.values()) moved.push(...(await this.#move(photos)));
      await this.#db.querybatch([refile(moved, await this.#files.dataFolder())]);
    } catch (error) {
      log('Fehler bei checkBilderStruktur', error);
    }
  }

  /** All of one record. Gives back those of the photos that lie in the new folder afterwards. */
  async #move(photos: readonly Photo[]): Promise<Photo[]> {
    const [from, to] = [photos[0].lokalid, photos[0].onlineid].map((id) => folderOf(photos[0], id));
    const names = (await this.#files.list(from)).map(({ name }) => name);
    // a record that was given the old id may have photos there by now
    const own = names.filter((name) => photos.some(({ fname }) => fname === name));
    const whole = own.length === names.length;
    // fails where the record has photos under its new id already, or these were moved before
    const done = whole && (await this.#files.moveFolder(from, to).catch(() => false));
    const stay = done ? new Set() : await this.#moveFiles(from, to, own);
    const there = new Set((await this.#files.list(to)).map(({ name }) => name));
    return photos.filter(({ fname }) => there.has(fname ?? '') && !stay.has(fname ?? ''));
  }

  /** Gives back the names of the files that could not be moved. */
  async #moveFiles(from: string, to: string, names: readonly string[]): Promise<Set<string>> {
    const stay = new Set<string>();
    if (!names.length) return stay;
    await this.#files.createFolder(to);
    for (const name of names)
      try {
        await this.#copy(`${from}/${name}`, `${to}/${name}`);
        await this.#files.removeFile(`${from}/${name}`);
      } catch (error) {
        log('createDir Fehler', error);
        stay.add(name);
      }
    if (!(await this.#files.list(from)).length) await this.#files.removeFolder(from);
    return stay;
  }

  /** Fails as well when not all of the file has arrived. */
  async #copy(from: string, to: string): Promise<void> {
    await this.#files.copy(from, to);
    const [source, copy] = await Promise.all([this.#files.read(from), this.#files.read(to)]);
    if (copy.size !== source.size) throw new Error(`Incomplete copy: ${to}`);
  }
}

function folderOf({ tp }: Photo, id: number): string {
  return recordFolder(tp as RecordPictures, id);
}

const KINDS = PLACE_KINDS.flatMap((kind): readonly string[] => PLACES[kind].bilder);

function refile(photos: readonly Photo[], dataFolder: string): ManyRows {
  return {
    sql: `UPDATE bilder_protokoll SET lokalid = ?1, pfad = ?2, filepath = ?3,
      onlineid = iif(?1 < ${FIRST_LOCAL_ID}, ?1, 0) WHERE id = ?4`,
    rows: photos.map((photo) => {
      const pfad = folderOf(photo, photo.onlineid);
      return [photo.onlineid, pfad, `${dataFolder}${pfad}/${photo.fname}`, photo.id];
    }),
  };
}
