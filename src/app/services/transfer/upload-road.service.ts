import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { PictureUpload } from '../pictures/picture-upload';
import { ServerError } from '../server/call';
import { type LockKind, Locks } from '../server/locks';
import { SharedService } from '../shared/shared.service';
import { log } from '../tools/log';
import { OverlaysService } from '../tools/overlays.service';
import { type Left, RecordPost } from '../upload/record-post.service';

/** What goes up with one tap on an upload button. */
export interface Freight {
  readonly question: string;
  /** Key of what the progress overlay says at first. */
  readonly text: string;
  /** What the records are locked as, and the key of what to say when that can't be ended. */
  readonly lock: LockKind;
  readonly lockFailed: string;
  /** Gathers it all once the user has agreed. */
  load(): Promise<Load>;
}

export interface Load {
  /** The queue ids of all pictures that will be due. */
  readonly pictures: readonly number[];
  /**
   * Sends the records and completes with the server ids of those that nobody here works on any more.
   * Throwing ends the upload; `failed` tells a failure after which it goes on.
   */
  records(left: Left, failed: (error: unknown) => void): Promise<readonly number[]>;
  /** What hangs on the records and goes up once they are released. */
  further?(left: Left): Promise<unknown>;
}

/**
 * The way of every upload from a list: question, progress, records, release of their locks, what
 * hangs on them, pictures. Whatever goes wrong is told at its end.
 */
@Injectable({ providedIn: 'root' })
export class UploadRoad {
  readonly #locks = inject(Locks);
  readonly #overlays = inject(OverlaysService);
  readonly #pictures = inject(PictureUpload);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  #asking = false;
  #sending?: Promise<void>;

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

  /** Completes when all is over, also after a "no": read the list anew then. */
  async go(freight: Freight): Promise<void> {
    if (this.busy()) return this.#sending;
    if (this.#asking) return;
    this.#asking = true;
    const agreed = await this.#overlays
      .confirm(freight.question, this.#text('GENERAL.ALERTS.confirm'))
      .finally(() => (this.#asking = false));
    if (!agreed) return;
    this.#sending = this.#run(freight).finally(() => (this.#sending = undefined));
    await this.#sending;
  }

  async #run(freight: Freight): Promise<void> {
    this.#shared.resetObservables();
    this.#overlays.dowaitprogress();
    const problems = await this.#send(freight);
    this.#overlays.stopwaitprogress();
    if (!problems.size) return;
    const text = [...problems].join('<br><br>');
    await this.#overlays.presentAlert(text, this.#text('GENERAL.ALERTS.attention'));
  }

  /** Gives what to tell, each text once. */
  async #send(freight: Freight): Promise<ReadonlySet<string>> {
    const problems = new Set<string>();
    const failed = (error: unknown) => {
      log('hochladen', error);
      problems.add(reasonOf(error));
    };
    const left: Left = new Map();
    try {
      const { pictures, records, further } = await freight.load();
      this.#shared.textSubject.next(this.#text(freight.text));
      this.#shared.settasks(1 + pictures.length);
      const done = await records(left, failed);
      this.#shared.setstep(1);
      const released = await this.#release(freight, done, failed);
      await further?.(left).catch(failed);
      // whoever closed the overlay wants no more to be sent; the pictures keep waiting
      const wanted = released && this.#overlays.progressShown();
      if (wanted && pictures.length) await this.#sendPictures(pictures);
    } catch (error) {
      failed(error);
    }
    // pictures that are due now and stayed are counted too
    this.#shared.hochgeladenWurdeAbgebbrochen.next(true);
    if (left.size) problems.add(this.#post.notConfirmed(left).message);
    return problems;
  }

  /** Without a connection nothing else can go up either. */
  async #release(
    { lock, lockFailed }: Freight,
    ids: readonly number[],
    failed: (error: unknown) => void,
  ): Promise<boolean> {
    try {
      await this.#locks.IdsSperren(lock, ids, 0);
      return true;
    } catch (error) {
      const told = new Error(`${this.#text(lockFailed)}: ${reasonOf(error)}`);
      if (error instanceof ServerError && error.kind === 'offline') throw told;
      failed(told);
      return false;
    }
  }

  async #sendPictures(ids: readonly number[]): Promise<void> {
    try {
      await this.#pictures.bilderhochladen(ids);
    } catch (error) {
      log('bilderhochladen', error);
      throw new Error(this.#text('GENERAL.ALERTS.upload.pictures'));
    }
  }

  #text(key: string): string {
    return this.#translate.instant(key);
  }
}

/** What the server said or how it can't be reached tells more than the step that failed by it. */
function reasonOf(error: unknown): string {
  const { cause, message } = error as Error;
  return cause instanceof ServerError ? cause.message : message;
}
