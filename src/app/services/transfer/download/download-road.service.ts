import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { escapeText } from '../../formats/text';
import { log } from '../../log';
import { Pictures } from '../../pictures/pictures.service';
import { OverlaysService } from '../../screen/overlays.service';
import { ServerError } from '../../server/call';
import { type LockKind, Locks } from '../../server/locks';
import { listed } from '../upload/record-names';
import { UploadRoad } from '../upload/upload-road.service';
import type { Clash, Delivery, Stored } from './delivery';
import { DownloadPictures } from './download-pictures.service';
import { type Take, Taking, type Wanted } from './taking';

const NOTHING: Delivery = {
  clashes: async () => [],
  store: async () => ({ count: 0, pictures: [] }),
};

/**
 * The way of every download: lock, request, storing, photos. Its end tells whatever went wrong. What
 * somebody else has isn't taken over, and a copy that is here already stays.
 *
 * A module describes its search and its calls in a `DownloadKind`, for which its page makes a
 * `DownloadSearch`; what the server sends becomes a `Delivery`. A single record comes without the
 * search:
 *
 *     await road.take('energie', [{ id, title }], () => fetchMeters(server, [id]));
 */
@Injectable({ providedIn: 'root' })
export class DownloadRoad {
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(Pictures);
  readonly #serverPictures = inject(DownloadPictures);
  readonly #translate = inject(TranslateService);
  readonly #uploads = inject(UploadRoad);

  #running?: Promise<boolean>;

  /** Takes over records, of which `fetch` asks for those that nobody else has. Completes as `go`. */
  take<T extends Wanted>(
    kind: LockKind,
    chosen: readonly T[],
    fetch: (free: readonly T[], take: Take) => Promise<Delivery>,
  ): Promise<boolean> {
    return this.go(async (take) => {
      const free = await take(kind, chosen);
      return free.length ? fetch(free, take) : NOTHING;
    }, chosen.length);
  }

  /**
   * `chosen` is how many records are wanted. Completes with whether any of them is on the device:
   * show the list then, read anew.
   */
  async go(fetch: (take: Take) => Promise<Delivery>, chosen = 0): Promise<boolean> {
    // an upload on its way is about to delete what would be replaced
    if (this.#uploads.busy()) return false;
    this.#running ??= this.#run(fetch, chosen).finally(() => (this.#running = undefined));
    return this.#running;
  }

  /**
   * For a search: asks the server, and tells a failure. Completes with nothing then. `done` is what
   * went well just before: the failure doesn't undo it.
   */
  async ask<T>(question: () => Promise<T>, done = ''): Promise<T | undefined> {
    this.#overlays.dowait();
    try {
      return await this.#step('GENERAL.ALERTS.downloaderror', question());
    } catch (error) {
      const told = [done, (error as Error).message].filter(Boolean);
      await this.#overlays.presentAlert(told.join('<br><br>'));
      return undefined;
    } finally {
      this.#overlays.stopwait();
    }
  }

  async #run(fetch: (take: Take) => Promise<Delivery>, chosen: number): Promise<boolean> {
    const problems: string[] = [];
    let count = 0;
    this.#overlays.dowait();
    const taking = new Taking(this.#locks);
    try {
      const bring = this.#bring(() => fetch(taking.take), problems);
      const stored = await bring.finally(() => taking.end());
      count = stored.count;
      const [ofChosen = [], ...others] = taking.held();
      const names = listed([ofChosen, ...others].flat());
      if (names) problems.push(this.#text('held', { names }));
      const missing = chosen - ofChosen.length - count;
      if (missing > 0) problems.push(this.#text('missing', { count: missing }));
      const unknown = new Set(stored.unknown).size;
      if (unknown) problems.push(this.#text('unknown', { count: unknown }));
      await stored.removeFiles?.(this.#pictures);
      problems.push(await this.#serverPictures.getImages(stored.pictures));
    } catch (error) {
      problems.push((error as Error).message);
    }
    this.#overlays.stopwait();
    const told = problems.filter(Boolean);
    if (told.length) await this.#overlays.presentAlert(told.join('<br><br>'));
    return count > 0;
  }

  async #bring(fetch: () => Promise<Delivery>, problems: string[]): Promise<Stored> {
    const delivery = await this.#step('GENERAL.ALERTS.downloaderror', fetch());
    const store = async () => {
      const stay = await this.#staying(delivery, problems);
      return this.#db.transaction((tx) => delivery.store(tx, stay));
    };
    return this.#step('GENERAL.ALERTS.nosave', store());
  }

  /** What is marked as changed here stays. About the others the user decides. */
  async #staying(delivery: Delivery, problems: string[]): Promise<ReadonlySet<number>> {
    const found = await delivery.clashes(this.#db);
    const changed = found.filter((each) => each.changed);
    const unclear = found.filter((each) => !each.changed);
    for (const reason of ['partly', 'stays'] as const) {
      const told = found.filter(({ why }) => why === reason);
      if (told.length) problems.push(this.#text(reason, { names: namesOf(told) }));
    }
    const asked = delivery.replacesAll ? 'changed' : 'differs';
    const stay = unclear.length && !(await this.#mayReplace(asked, unclear)) ? found : changed;
    return new Set(stay.map(({ online_id }) => online_id));
  }

  async #mayReplace(asked: string, records: readonly Clash[]): Promise<boolean> {
    const question = this.#text(asked, { names: namesOf(records) });
    const answers = [this.#text('keep'), this.#text('replace')];
    const header = this.#translate.instant('GENERAL.ALERTS.confirm');
    return (await this.#overlays.choose(question, header, answers)) === 1;
  }

  /** Gives a failure the text that says what failed. */
  async #step<T>(key: string, step: Promise<T>): Promise<T> {
    try {
      return await step;
    } catch (error) {
      log(key, error);
      throw new Error(failureText(this.#translate.instant(key), error));
    }
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(`GENERAL.ALERTS.download.${key}`, values);
  }
}

const namesOf = (records: readonly Clash[]) => listed(records.map(({ name }) => name));

/** What to tell, with what failed. That there is no connection says enough. */
export function failureText(failed: string, error: unknown): string {
  const reason = escapeText(error);
  const told =
    error instanceof ServerError && ['offline', 'stalled', 'refused'].includes(error.kind);
  return told ? reason : `${failed}: ${reason}`;
}
