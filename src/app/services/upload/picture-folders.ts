import { inject, Injectable } from '@angular/core';

import { Files } from '../../platform/files';
import { DbService } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, type ManyRows, qb } from '../db/statements';
import { type PlaceKind, PLACES, recordFolder, type RecordPictures } from '../elements/kinds';
import { log } from '../tools/log';

type Photo = Row<'bilder_protokoll'>;

/** Photos that stay on the device follow their record into the folder of its new id. */
@Injectable({ providedIn: 'root' })
export class PictureFolders {
  readonly #db = inject(DbService);
  readonly #files = inject(Files);

  /**
   * Never fails: a photo that can't be moved stays in the old folder, where its queue row finds it,
   * until the next upload of its record.
   */
  async checkBilderStruktur(kind: PlaceKind, ids: readonly number[]): Promise<void> {
    try {
      const { rows } = await this.#db.query(
        qb
          .selectFrom('bilder_protokoll')
          .selectAll()
          .where('tp', 'in', PLACES[kind].bilder)
          .where('onlineid', 'in', among(ids))
          // what is due is found where it lies
          .where('tosend', '=', 0)
          .whereRef('lokalid', '!=', 'onlineid')
          .orderBy('id'),
      );
      if (!rows.length) return;
      const folders = new Map<string, Photo[]>();
      for (const photo of rows) {
        const folder = folderOf(photo, photo.lokalid);
        folders.set(folder, [...(folders.get(folder) ?? []), photo]);
      }
      const moved: Photo[] = [];
      for (const [from, photos] of folders)
        moved.push(...(await this.#move(from, folderOf(photos[0], photos[0].onlineid), photos)));
      await this.#db.querybatch([refile(moved, await this.#files.dataFolder())]);
    } catch (error) {
      log('Fehler bei checkBilderStruktur', error);
    }
  }

  /** Gives back those of the photos that lie in the new folder afterwards. */
  async #move(from: string, to: string, photos: readonly Photo[]): Promise<Photo[]> {
    const stay = await this.#files.moveFolder(from, to).then(
      () => new Set<string>(),
      // the record has photos under its new id already, or these were moved before
      () => this.#moveFiles(from, to),
    );
    const there = new Set((await this.#files.list(to)).map(({ name }) => name));
    return photos.filter(({ fname }) => there.has(fname ?? '') && !stay.has(fname ?? ''));
  }

  /** Gives back the names of the files that could not be moved. */
  async #moveFiles(from: string, to: string): Promise<Set<string>> {
    const files = await this.#files.list(from);
    const stay = new Set<string>();
    for (const { name } of files)
      try {
        await this.#copy(`${from}/${name}`, `${to}/${name}`);
        await this.#files.removeFile(`${from}/${name}`);
      } catch (error) {
        log('createDir Fehler', error);
        stay.add(name);
      }
    if (files.length && !stay.size) await this.#files.removeFolder(from);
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

function refile(photos: readonly Photo[], dataFolder: string): ManyRows {
  return {
    sql: 'UPDATE bilder_protokoll SET lokalid = ?, pfad = ?, filepath = ? WHERE id = ?',
    rows: photos.map((photo) => {
      const pfad = folderOf(photo, photo.onlineid);
      return [photo.onlineid, pfad, `${dataFolder}${pfad}/${photo.fname}`, photo.id];
    }),
  };
}
