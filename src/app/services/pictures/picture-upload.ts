import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { BackgroundService } from '../background/background.service';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { escapeText } from '../formats/text';
import { log } from '../log';
import { OverlaysService } from '../screen/overlays.service';
import { isRefused } from '../server/call';
import { ServerConnection } from '../server/connection';
import { SharedService } from '../state/shared.service';
import { ToolsService } from '../state/tools.service';
import { LoginChecks } from './login-checks';
import type { QueueRow } from './queue';
import { type PictureResult, SinglePicture } from './single-picture';

const FAILED = 'Fehler bei Bilder hochladen. Checken Sie die Internet Verbindung!';

/** The server can be reached, but didn't take some of the pictures. */
export class RefusedPictures extends Error {
  /** What it said about them. */
  readonly reasons: readonly string[];

  constructor(reasons: Iterable<string>) {
    super(FAILED);
    this.reasons = [...reasons];
  }
}

/** The text, and below it what the server said about pictures that it refused. */
export function withReasons(text: string, error: unknown): string {
  const reasons = error instanceof RefusedPictures ? error.reasons : [];
  return [text, ...reasons.map(escapeText)].join('<br>');
}

interface Run {
  /** Queue ids. More can join while the run goes through them. */
  readonly ids: Set<number>;
  /** Aborted at the end of the run, whatever ended it. */
  readonly signal: AbortSignal;
  readonly done: Promise<boolean>;
}

/** Sends queued pictures, one after the other. */
@Injectable({ providedIn: 'root' })
export class PictureUpload {
  readonly #background = inject(BackgroundService);
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #overlays = inject(OverlaysService);
  readonly #shared = inject(SharedService);
  readonly #single = inject(SinglePicture);
  readonly #tools = inject(ToolsService);
  readonly #translate = inject(TranslateService);

  #run?: Run;
  /** So many of the last run had no file any more, which was told then. */
  #missing = 0;

  /** An upload of nothing but pictures, behind the progress overlay. Ends as `bilderhochladen` does. */
  async nurbilderhochladen(ids: readonly number[]): Promise<boolean> {
    this.#shared.resetObservables();
    this.#overlays.dowaitprogress();
    this.#shared.settasks(ids.length);
    this.#shared.textSubject.next(this.#translate.instant('GENERAL.GENERAL.picturesupload'));
    return this.bilderhochladen(ids).finally(() => this.#overlays.stopwaitprogress());
  }

  /** Says that all have arrived, if they have. */
  async tellSent(): Promise<void> {
    if (this.#missing) return;
    await this.#overlays.presentDone(this.#translate.instant('GENERAL.ALERTS.upload.success'));
  }

  /** Says why it didn't end well. */
  async tell(error: unknown): Promise<void> {
    log('nurbilderhochladen', error);
    const text = this.#translate.instant('GENERAL.GENERAL.pictureserror');
    await this.#overlays.presentAlert(
      isRefused(error) ? escapeText(error) : withReasons(text, error),
    );
  }

  /**
   * Sends those of the queued pictures that are due. Always ends: with true when none of them is
   * left, with false when the user closed the progress overlay, with an error when some had to stay.
   * Then `uploadEnded` tells the pages to count again.
   *
   * Before it: `resetObservables`, `dowaitprogress`, and `settasks` with the number of ids.
   */
  bilderhochladen(ids: readonly number[]): Promise<boolean> {
    const earlier = this.#run;
    if (earlier && !earlier.signal.aborted) {
      for (const id of ids) earlier.ids.add(id);
      return earlier.done;
    }
    const stop = new AbortController();
    const run = { ids: new Set(ids), signal: stop.signal };
    this.#tools.inUpload.next(true);
    const watch = this.#tools.inUpload.subscribe((wanted) => wanted || stop.abort());
    // an earlier run may still be putting away its last picture
    const done = Promise.resolve(earlier?.done)
      .catch(() => undefined)
      .then(() => this.#send(run))
      .finally(() => watch.unsubscribe());
    this.#run = { ...run, done };
    return done;
  }

  async #send({ ids, signal }: Omit<Run, 'done'>): Promise<boolean> {
    const results = { sent: 0, missing: 0, kept: 0 };
    const reasons = new Set<string>();
    const checks = new LoginChecks(this.#connection, signal);
    let n = 0;
    let notDue = 0;
    this.#tools.showbildertasksprogress.set(true);
    try {
      for (const id of ids) {
        if (signal.aborted) return false;
        const row = await this.#due(id);
        if (!row) {
          notDue++;
          continue;
        }
        const progress = { n: ++n, t: ids.size - notDue };
        const text = this.#translate.instant('GENERAL.ALERTS.upload.pictureprogress', progress);
        this.#shared.textSubject.next(text);
        const { is, why } = await this.#sendOne(row, signal, checks, progress.n < progress.t);
        results[is]++;
        if (why) reasons.add(why);
        this.#shared.setstep(this.#shared.taskStep() + 1);
      }
    } catch (error) {
      if (signal.aborted) return false;
      if (isRefused(error)) throw error;
      throw new Error(FAILED, { cause: error });
    } finally {
      // a call from now on starts a run of its own; one that waits already keeps its flag
      if (!signal.aborted) this.#tools.inUpload.next(false);
      this.#tools.showbildertasksprogress.set(false);
      this.#shared.uploadEnded.next();
      this.#missing = results.missing;
      if (results.missing) this.#tellMissing(results.missing);
    }
    if (results.kept) throw new RefusedPictures(reasons);
    return true;
  }

  /** One that fails while nobody sees the app is sent again as soon as somebody does. */
  async #sendOne(
    row: QueueRow,
    signal: AbortSignal,
    checks: LoginChecks,
    more: boolean,
  ): Promise<PictureResult> {
    for (;;) {
      const began = Date.now();
      const sending = checks.passed().then(() => {
        if (more) checks.ahead();
        return this.#single.bildhochladen(row, signal);
      });
      const failure = await sending.then(
        ({ is }) => is === 'kept',
        (error) => !signal.aborted && !isRefused(error),
      );
      if (!failure) return sending;
      checks.forget();
      if (!(await this.#background.wasHidden(began, signal)) || signal.aborted) return sending;
    }
  }

  async #due(id: number): Promise<QueueRow | undefined> {
    const { rows } = await this.#db.query(
      qb.selectFrom('bilder_protokoll').selectAll().where('id', '=', id).where('tosend', '=', 1),
    );
    return rows.at(0);
  }

  #tellMissing(n: number): void {
    const text = this.#translate.instant('GENERAL.ALERTS.upload.picturesmissing', { n });
    void this.#overlays.presentAlert(text, this.#translate.instant('GENERAL.ALERTS.attention'));
  }
}
