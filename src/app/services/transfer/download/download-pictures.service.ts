import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { Files } from '../../../platform/files';
import { FullStorage, StorageFullError } from '../../db/full-storage';
import { log } from '../../log';
import { pictureFolder } from '../../pictures/kinds';
import { Pictures } from '../../pictures/pictures.service';
import { picturePath } from '../../pictures/queue';
import { OverlaysService } from '../../screen/overlays.service';
import { Server, ServerError } from '../../server/call';
import { SharedService } from '../../state/shared.service';
import { ToolsService } from '../../state/tools.service';
import type { PictureList } from './delivery';

/** More would only share the same line. */
const AT_A_TIME = 3;
/** A photo that stands still for so long doesn't come any more. */
const patience = 20_000;

interface Wanted {
  readonly params: { readonly typ: string; readonly id: number; readonly bild: string };
  readonly path: string;
}

/**
 * Brings the server's pictures into the folders of their records. They are copies and in no queue:
 * the record's next upload takes them away again.
 */
@Injectable({ providedIn: 'root' })
export class DownloadPictures {
  readonly #files = inject(Files);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #server = inject(Server);
  readonly #shared = inject(SharedService);
  readonly #storage = inject(FullStorage);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  /** Closing its overlay ends it early. Completes with what to tell when some are missing. */
  async getImages(lists: readonly PictureList[]): Promise<string> {
    const wanted: Wanted[] = [];
    let missing = 0;
    let reason = '';
    let broken = 0;
    for (const list of lists)
      try {
        wanted.push(...(await this.#wanted(list)));
      } catch (error) {
        log('initfolders', error);
        missing += list.names.length;
      }

    await this.#whileShown(wanted, async (each, stop) => {
      try {
        await this.#getImage(each, stop.signal);
        broken = 0;
      } catch (error) {
        log('getImage', error);
        missing++;
        if (error instanceof StorageFullError) reason = `<br>${error.message}`;
        if (error instanceof ServerError && error.kind !== 'status') broken++;
        // without space or a connection none of the others would come either
        if (reason || broken === AT_A_TIME) stop.abort();
      }
    });
    if (!missing) return '';
    return this.#translate.instant('GENERAL.ALERTS.download.pictures', { n: missing }) + reason;
  }

  /** Those that aren't in the record's folder, which is there then. */
  async #wanted({ typ, owner, names }: PictureList): Promise<Wanted[]> {
    await this.#pictures.initfolders(owner);
    const there = new Set((await this.#pictures.list(owner)).map(picturePath));
    const pfad = pictureFolder(owner);
    return names
      .map((bild) => ({
        params: { typ, id: owner.onlineid, bild },
        path: picturePath({ pfad, fname: bild }),
      }))
      .filter(({ path }) => !there.has(path));
  }

  /** Works on a few at a time and shows how far it is. */
  async #whileShown(
    wanted: readonly Wanted[],
    work: (each: Wanted, stop: AbortController) => Promise<void>,
  ): Promise<void> {
    if (!wanted.length) return;
    const stop = new AbortController();
    this.#shared.resetObservables();
    this.#shared.settasks(wanted.length);
    this.#overlays.dowaitprogress();
    this.#tools.inUpload.next(true);
    // closing the overlay turns it off
    const watch = this.#tools.inUpload.subscribe((shown) => shown || stop.abort());
    const rest = wanted.entries();
    const next = async () => {
      for (const [i, each] of rest) {
        const progress = { n: i + 1, t: wanted.length };
        const text = this.#translate.instant('GENERAL.ALERTS.download.pictureprogress', progress);
        this.#shared.textSubject.next(text);
        this.#shared.setstep(i);
        await work(each, stop);
      }
    };
    await Promise.all(Array.from({ length: AT_A_TIME }, next));
    watch.unsubscribe();
    this.#overlays.stopwaitprogress();
  }

  async #getImage({ params, path }: Wanted, signal: AbortSignal): Promise<void> {
    const photo = await this.#server.blob('getImage', params, { tested: true, signal, patience });
    // the sign-in page of a Wi-Fi and a refusal come with a good status too
    if (!photo.size || /^\s*[<{]/.test(await photo.slice(0, 20).text()))
      throw new Error('This is no picture');
    await this.#storage.told(this.#files.write(path, photo));
  }
}
