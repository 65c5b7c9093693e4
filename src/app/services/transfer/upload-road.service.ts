import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { PictureUpload } from '../pictures/picture-upload';
import { isRefused, ServerError } from '../server/call';
import { Locks } from '../server/locks';
import { SharedService } from '../shared/shared.service';
import { log } from '../tools/log';
import { OverlaysService } from '../tools/overlays.service';
import { type Left, RecordPost } from './record-post.service';
import { UnclearAnswers } from './unclear-answers.service';
import { type Freight, type Lock, LOCK_FAILED, type Trip } from './freight';

interface Result {
  /** What to tell, each text once. */
  readonly problems: ReadonlySet<string>;
  /** How many records went up, and whether that was all. */
  readonly count: number;
  readonly complete: boolean;
}

/**
 * The way of every upload: question, progress, records, release of their locks, what hangs on them,
 * pictures. Its end tells how many records went up, and whatever went wrong.
 */
@Injectable({ providedIn: 'root' })
export class UploadRoad {
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(PictureUpload);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearAnswers);

  #asking = false;
  #sending?: Promise<boolean>;

  /**
   * True while records are on their way, which somebody may have closed the overlay of: it is shown
   * again. No form opens meanwhile, or it would go on with ids that the server's take the place of.
   */
  busy(): boolean {
    if (!this.#sending) return false;
    this.#overlays.dowaitprogress();
    this.#overlays.setwaitprogress(this.#shared.textSubject.value);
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
    const agreed = await this.#mayGo(freight).finally(() => (this.#asking = false));
    if (!agreed) return false;
    this.#sending = this.#run(freight).finally(() => (this.#sending = undefined));
    return this.#sending;
  }

  async #mayGo({ question, sends }: Freight): Promise<boolean> {
    const unclear = await this.#unclear.warning(await sends());
    const text = [question, unclear].filter(Boolean).join('<br><br>');
    return !text || this.#agreed(text, unclear ? 'GENERAL.ALERTS.upload.again' : undefined);
  }

  #agreed(question: string, yes?: string): Promise<boolean> {
    const header = this.#text('GENERAL.ALERTS.confirm');
    return this.#overlays.confirm(question, header, yes && this.#text(yes));
  }

  async #run(freight: Freight): Promise<boolean> {
    this.#shared.resetObservables();
    this.#overlays.dowaitprogress();
    void this.#locks.endLeft();
    const { problems, ...result } = await this.#send(freight);
    this.#overlays.stopwaitprogress();
    const text = [this.#outcome(result), ...problems].join('<br><br>');
    const header = problems.size ? 'attention' : 'info';
    await this.#overlays.presentAlert(text, this.#text(`GENERAL.ALERTS.${header}`));
    return result.complete && !problems.size;
  }

  /** Without it the emptied list would look like a loss, and so would a failure. */
  #outcome({ count, complete }: { count: number; complete: boolean }): string {
    const text = (key: string) => this.#text(`GENERAL.ALERTS.upload.${key}`, { count });
    if (!count) return text('kept');
    const sent = text(count === 1 ? 'sentone' : 'sent');
    return complete ? sent : `${sent} ${text('rest')}`;
  }

  async #send(freight: Freight): Promise<Result> {
    const problems = new Set<string>();
    const result = { problems, count: 0, complete: true };
    const tell = (error: unknown) => {
      log('hochladen', error);
      problems.add(reasonOf(error));
    };
    const failed = (error: unknown) => {
      result.complete = false;
      tell(error);
    };
    const left: Left = new Map();
    const trip: Trip = {
      left,
      failed,
      release: (lock, ids) => this.#release(lock, ids, tell).catch(tell),
    };
    try {
      const load = await freight.load();
      const { pictures, tasks = 1 + pictures.length } = load;
      this.#shared.textSubject.next(this.#text(freight.text));
      this.#shared.settasks(tasks);
      const sent = await load.records(trip);
      result.count = sent.count;
      this.#shared.setstep(tasks - pictures.length);

      let locked = false;
      if (freight.incomplete && left.size) result.complete = false;
      if (await this.#mayRelease(freight, left)) {
        await freight.done?.(sent.free);
        const free = this.#release(freight.lock, sent.free, tell).catch((error: Error) => {
          // without a line, what else there is stays here too
          if (load.further || pictures.length) throw error;
          tell(error);
        });
        locked = !(await free);
      }
      await load.further?.(trip).catch(failed);
      // whoever closed the overlay wants no more to be sent; the pictures keep waiting
      const wanted = !locked && this.#overlays.progressShown();
      if (pictures.length && !(wanted && (await this.#sendPictures(pictures))))
        result.complete = false;
    } catch (error) {
      failed(error);
    }
    // pictures that are due now and stayed are counted too
    this.#shared.hochgeladenWurdeAbgebbrochen.next(true);
    if (left.size) failed(this.#post.notConfirmed(left));
    return result;
  }

  async #mayRelease({ incomplete }: Freight, left: Left): Promise<boolean> {
    if (!incomplete || !left.size) return true;
    const { message } = this.#post.notConfirmed(left);
    // whoever is asked needn't be told once more
    left.clear();
    return this.#agreed(`${message}<br><br>${incomplete}`, 'GENERAL.BUTTONS.release');
  }

  /** Without a connection nothing else can go up either. */
  async #release(
    lock: Lock,
    ids: readonly number[],
    tell: (error: Error) => void,
  ): Promise<boolean> {
    if (!ids.length) return true;
    try {
      await this.#locks.IdsSperren(lock, ids, 0);
      return true;
    } catch (error) {
      const failure = new Error(`${this.#text(LOCK_FAILED[lock])}: ${reasonOf(error)}`);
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
      throw new Error(this.#text('GENERAL.ALERTS.upload.pictures'));
    }
  }

  #text(key: string, values?: object): string {
    return this.#translate.instant(key, values);
  }
}

/** What the server said or how it can't be reached tells more than the step that failed by it. */
function reasonOf(error: unknown): string {
  const { cause, message } = error as Error;
  return cause instanceof ServerError ? cause.message : message;
}
