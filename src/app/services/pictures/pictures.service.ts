import { inject, Injectable } from '@angular/core';

import { Files } from '../../platform/files';
import { safeName } from '../../platform/paths';
import { DbService } from '../db/db.service';
import { FullStorage } from '../db/full-storage';
import { qb } from '../db/statements';
import { recordFolder, type RecordPictures } from '../elements/kinds';
import { log } from '../log';
import { isOfQuestion, PICTURE_KINDS, pictureFolder, type PictureOwner } from './kinds';
import { dequeue, dequeueRecords, ofQuestion, type Picture, picturePath } from './queue';

/** The pictures on the device: files in the folders of their owners, and a queue row until sent. */
@Injectable({ providedIn: 'root' })
export class Pictures {
  readonly #db = inject(DbService);
  readonly #files = inject(Files);
  readonly #storage = inject(FullStorage);

  /**
   * A record has every picture in its folder, a question only those queued for it. Fails when a
   * folder can't be read: never take that for "no pictures".
   */
  async list(owner: PictureOwner): Promise<Picture[]> {
    if (!isOfQuestion(owner.pfad)) return this.#in(pictureFolder(owner));
    const { rows } = await this.#db.query(ofQuestion(owner));
    // pictures stay where they are when their element gets another id
    const folders = [...new Set(rows.map(({ pfad }) => pfad ?? ''))];
    const files = await Promise.all(folders.map((pfad) => this.#in(pfad)));
    const own = new Set(rows.map(picturePath));
    return files.flat().filter((file) => own.has(picturePath(file)));
  }

  /** Makes the folder for new pictures of the owner where it is missing. */
  async initfolders(owner: PictureOwner): Promise<void> {
    // a device makes one level of folders at a time
    for (const folder of ['Tarvo', `Tarvo/${owner.pfad}`, pictureFolder(owner)])
      await this.#files.createFolder(folder);
  }

  /**
   * Stores a picture and queues it; when one of both fails, neither is there. `source` is the
   * picture itself or its address, such as the camera gives it.
   */
  add(owner: PictureOwner, source: Blob | string, name: string, oname = name): Promise<void> {
    return this.#storage.told(this.#add(owner, source, name, oname));
  }

  async #add(owner: PictureOwner, source: Blob | string, name: string, oname: string) {
    const picture = { pfad: pictureFolder(owner), fname: safeName(name) };
    const path = picturePath(picture);
    const { pfad: tp, id: lokalid, onlineid, objekt_id, itemid } = owner;
    await this.initfolders(owner);
    const filepath = (await this.#files.dataFolder()) + path;
    // The row first. Should the app end in between, the upload tells that a photo is missing; one without
    // a row would be shown here for ever, and never sent.
    await this.#db.query(
      qb
        .insertInto('bilder_protokoll')
        .values({ ...picture, oname, filepath, tp, lokalid, onlineid, objekt_id, itemid }),
    );
    try {
      if (typeof source === 'string') await this.#files.copy(source, path);
      else await this.#files.write(path, source);
    } catch (error) {
      await this.delete([picture]).catch((second) => log('add', second));
      throw error;
    }
  }

  /** Files that are gone already count as deleted. */
  async delete(pictures: readonly Picture[]): Promise<void> {
    for (const picture of pictures) await this.#remove(picturePath(picture));
    await this.#db.querybatch([dequeue(pictures)]);
  }

  /** All pictures of these records. */
  async delBilder(kind: RecordPictures, ids: readonly number[]): Promise<void> {
    if (!ids.length) return;
    const there = await this.#files.list(`Tarvo/${kind}`);
    const names = new Set(there.map(({ name }) => `Tarvo/${kind}/${name}`));
    for (const folder of ids.map((id) => recordFolder(kind, id)))
      if (names.has(folder)) await this.#files.removeFolder(folder);
    await this.#db.query(dequeueRecords(kind, ids));
  }

  /** Makes the app's folders where they are missing, and notes where they are. */
  async getsetPfad(): Promise<void> {
    const { nativeURL: pfad } = await this.#files.createFolder('Tarvo');
    for (const name of [...PICTURE_KINDS, 'temp', 'backups'])
      await this.#files.createFolder(`Tarvo/${name}`);
    await this.#db.query(qb.updateTable('lokal_users').set({ pfad }));
  }

  async #in(pfad: string): Promise<Picture[]> {
    const entries = await this.#files.list(pfad);
    return entries.filter(({ isFile }) => isFile).map(({ name }) => ({ pfad, fname: name }));
  }

  async #remove(path: string): Promise<void> {
    try {
      await this.#files.removeFile(path);
    } catch (error) {
      const there = await this.#files.entry(path).catch(() => undefined);
      if (there) throw error;
    }
  }
}
