import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { LOCK_KINDS } from '../../elements/lock-kinds';
import { log } from '../../log';
import { PictureUpload, withReasons } from '../../pictures/picture-upload';
import { DoneMessage } from '../../screen/done-message.service';
import { OverlaysService } from '../../screen/overlays.service';
import { isRefused, ServerError } from '../../server/call';
import { ServerConnection } from '../../server/connection';
import { type LockKind, Locks } from '../../server/locks';
import { isUnreached } from '../../server/request';
import { SharedService } from '../../state/shared.service';
import { BeforeUpload } from '../before/before-upload.service';
import { endedForms } from '../../unfinished/ended-forms';
import { discardForms, formNames } from '../../unfinished/left-forms';
import type { Freight, Trip } from './freight';
import { listed } from './record-names';
import { type Unwanted, UnwantedRecords } from './unwanted.service';
import { nameOf, reasonOf, uploadMessage, UploadResults } from './upload-results';

/** How long (ms) the end of an upload stays on the screen of somebody who works on something else. */
const ELSEWHERE = 5000;

/**
 * The way of every upload: question, progress, records, release of their locks, what hangs on them,
 * pictures. Its end tells how many records went up, and whatever went wrong.
 */
@Injectable({ providedIn: 'root' })
export class UploadRoad {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #done = inject(DoneMessage);
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(PictureUpload);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);
  readonly #before = inject(BeforeUpload);
  readonly #unwanted = inject(UnwantedRecords);

  #asking = false;
  #sending?: Promise<boolean>;

  /**
   * True while records are on their way, which somebody may have closed the overlay of: it is shown
   * again. No form opens meanwhile, or it would go on with ids that the server's take the place of.
   */
  busy(): boolean {
    if (!this.#sending) return false;
    this.#overlays.dowaitprogress();
    return true;
  }

  /**
   * Completes when all is over, also after a "no": read the list anew then. True when everything has
   * gone well, to the last picture.
   */
  async go(freight: Freight): Promise<boolean> {
    if (this.busy()) {
      await this.#sending;
      return false;
    }
    if (this.#asking) return false;
    this.#asking = true;
    // it is about an earlier one
    this.#done.clear();
    const results = new UploadResults();
    const agreed = await this.#mayGo(freight, results).finally(() => (this.#asking = false));
    if (!agreed) return false;
    this.#sending = this.#run(freight, results).finally(() => {
      this.#sending = undefined;
      // a tap during the last questions may have shown it again
      this.#overlays.stopwaitprogress();
    });
    return this.#sending;
  }

  async #mayGo(freight: Freight, results: UploadResults): Promise<boolean> {
    const { question, sends, placesAlong } = freight;
    if (question && !(await this.#overlays.confirm(question))) return false;
    const forms = await endedForms(this.#db, freight);
    const names = formNames(this.#translate, forms);
    const lost = names && this.#text('UNFINISHED.upload', { names });
    if (lost && !(await this.#agreed(lost, 'UNFINISHED.discardandupload'))) return false;
    const away = await this.#unreached(freight);
    if (away) {
      results.failed(away);
      const text = uploadMessage(this.#translate, results, 0);
      await this.#overlays.presentAlert(text, this.#text('GENERAL.ALERTS.attention'));
      return false;
    }
    this.#overlays.dowait();
    this.#overlays.setwait(this.#text('GENERAL.ALERTS.upload.comparing'));
    const settled = this.#before.settle(sends, results, placesAlong);
    if (!(await settled.finally(() => this.#overlays.stopwait()))) return false;
    await discardForms(this.#db, forms);
    return true;
  }

  /**
   * Where no answer comes, each step of an upload would wait for its own. Who closes the overlay meanwhile can
   * go on, and is told.
   */
  #unreached(freight: Freight): Promise<ServerError | undefined> {
    this.#show(freight);
    const tried = this.#connection.checkConn().then(
      () => undefined,
      (error) => (isUnreached(error) ? error : undefined),
    );
    this.#sending = tried.then(() => false);
    return tried.finally(() => {
      this.#sending = undefined;
      this.#overlays.stopwaitprogress();
    });
  }

  #agreed(question: string, yes: string): Promise<boolean> {
    return this.#overlays.confirm(question, undefined, this.#text(yes));
  }

  async #run(freight: Freight, results: UploadResults): Promise<boolean> {
    this.#show(freight);
    void this.#locks.endLeft();
    const count = await this.#send(freight, results);
    const unwanted = await this.#unwantedOf(freight, results);
    const least = this.#overlays.progressShown() ? undefined : ELSEWHERE;
    this.#overlays.stopwaitprogress();
    const well = results.complete && !results.problems.size;
    const text = uploadMessage(this.#translate, results, count);
    const all = well && !!count && !results.kept().length && !unwanted.length;
    if (all) {
      await this.#overlays.presentDone(text, least);
      return true;
    }
    const header = results.left.length || results.problems.size ? 'attention' : 'info';
    await this.#overlays.presentAlert(text, this.#text(`GENERAL.ALERTS.${header}`));
    await this.#unwanted.ask(unwanted).catch((error) => log('unwanted', error));
    return well;
  }

  /** What nobody is asked about now stays until the next upload. */
  async #unwantedOf({ unwanted }: Freight, results: UploadResults): Promise<readonly Unwanted[]> {
    try {
      return (await unwanted?.(results)) ?? [];
    } catch (error) {
      log('unwanted', error);
      return [];
    }
  }

  #show({ text }: Freight): void {
    this.#shared.resetObservables();
    this.#shared.textSubject.next(this.#text(text));
    this.#overlays.dowaitprogress();
  }

  /** Completes with the `count` of what was sent. */
  async #send(freight: Freight, results: UploadResults): Promise<number | undefined> {
    let count: number | undefined = 0;
    const tell = (error: unknown) => results.tell(error);
    const trip: Trip = {
      results,
      release: (lock, ids) => this.#release(lock, ids, tell).catch(tell),
    };
    try {
      const load = await freight.load();
      const { pictures, tasks = 1 + pictures.length } = load;
      this.#shared.settasks(tasks);
      const sent = await load.records(trip);
      count = sent.count;
      this.#shared.setstep(tasks - pictures.length);

      let locked = false;
      if (sent.free.length && (await this.#mayRelease(freight, results))) {
        await freight.done?.(sent.free, results);
        const free = this.#release(freight.lock, sent.free, tell).catch((error: Error) => {
          // without a line, what else there is stays here too
          if (load.further || pictures.length) throw error;
          tell(error);
        });
        locked = !(await free);
      }
      await load.further?.(trip).catch((error) => results.failed(error));
      // whoever closed the overlay wants no more to be sent; the pictures keep waiting
      const wanted = !locked && this.#overlays.progressShown();
      if (pictures.length) results.photos = !(wanted && (await this.#sendPictures(pictures)));
    } catch (error) {
      results.failed(error);
    }
    // pictures that are due now and stayed are counted too
    this.#shared.uploadEnded.next();
    return count;
  }

  async #mayRelease({ incomplete }: Freight, results: UploadResults): Promise<boolean> {
    const kept = results.kept();
    if (!incomplete || !(results.left.length || kept.length)) return true;
    const names = listed(kept.map((each) => nameOf(this.#translate, each)));
    const message = [
      uploadMessage(this.#translate, results),
      names && this.#text('GENERAL.ALERTS.upload.stays', { names }),
      incomplete,
    ];
    // whoever is asked needn't be told once more
    results.keep();
    return this.#agreed(message.filter(Boolean).join('<br><br>'), 'GENERAL.BUTTONS.release');
  }

  /** Without a connection nothing else can go up either. */
  async #release(
    lock: LockKind,
    ids: readonly number[],
    tell: (error: Error) => void,
  ): Promise<boolean> {
    if (!ids.length) return true;
    try {
      await this.#locks.release(lock, ids);
      return true;
    } catch (error) {
      const failure = new Error(`${this.#text(LOCK_KINDS[lock].failed)}: ${reasonOf(error)}`);
      if (isRefused(error) || (error instanceof ServerError && error.kind === 'offline'))
        throw failure;
      tell(failure);
      return false;
    }
  }

  /** False when somebody has ended it: the rest waits. */
  async #sendPictures(ids: readonly number[]): Promise<boolean> {
    try {
      return await this.#pictures.bilderhochladen(ids);
    } catch (error) {
      log('bilderhochladen', error);
      if (isRefused(error)) throw error;
      throw new Error(withReasons(this.#text('GENERAL.ALERTS.upload.pictures'), error));
    }
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}
