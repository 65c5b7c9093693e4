import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { PLACE_KINDS, PLACES } from '../../elements/kinds';
import { type LockKind, Locks } from '../../server/locks';
import { ObjectCache } from '../../server/objects';
import { SharedService } from '../../shared/shared.service';
import { log } from '../../tools/log';
import { OverlaysService } from '../../tools/overlays.service';
import { LostAnswers } from './lost-answers.service';
import { MasterDataUpload, type Task } from './master-data.service';
import { isAnswer, type Left, RecordPost, type Report } from '../../transfer/record-post.service';
import type { IdPair } from '../../transfer/id-pairs';
import { type RecordIds, UnclearAnswers } from '../../transfer/unclear-answers.service';

interface Outcome {
  readonly left: Left;
  readonly errors: readonly unknown[];
}

type Running = Task & Report;

/**
 * Sends all places that were made or changed on the device, so that whatever goes up next can name
 * them by the server's ids. Nobody's work ends with it: objects stay out for data collection,
 * changed records stay marked, photos and field values stay here.
 */
@Injectable({ providedIn: 'root' })
export class UpdateRun {
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #lost = inject(LostAnswers);
  readonly #objects = inject(ObjectCache);
  readonly #overlays = inject(OverlaysService);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearAnswers);
  readonly #upload = inject(MasterDataUpload);

  #running?: Promise<Outcome>;

  /**
   * What the server doesn't take holds up only what lies in it. Whoever can go on without it gives a
   * report, and tells the user what that names; otherwise the run fails in the end. Started again
   * while it runs, it stays one run.
   */
  async DBUpdaten(report?: Report): Promise<void> {
    this.#running ??= this.#run().finally(() => (this.#running = undefined));
    const { left, errors } = await this.#running;
    if (report) {
      for (const [record, name] of left) report.left.set(record, name);
      errors.forEach(report.failed);
    } else if (errors.length) throw errors[0];
    else if (left.size) throw this.#post.notConfirmed(left);
  }

  /** Completes with what to tell the user, with an empty text when all went well. */
  async problems(): Promise<string> {
    const left: Left = new Map();
    const texts = new Set<string>();
    await this.DBUpdaten({ left, failed: (error) => texts.add((error as Error).message) });
    if (left.size) texts.add(this.#post.notConfirmed(left).message);
    return [...texts].join('<br><br>');
  }

  async #run(): Promise<Outcome> {
    const text = this.#shared.textSubject.value;
    const errors: unknown[] = [];
    const failed = (error: unknown) => {
      log('Update Fehler', error);
      errors.push(error);
    };
    const left: Left = new Map();
    await this.#lost.find(await this.#inBearbeitung());
    const declined = await this.#declined();
    for (const record of declined) left.set(record, '');
    const task = { tosend: false, deletespez: false, left, failed };
    await this.#objekteinBearbeitung(task);
    await this.#DBUpdatenGebManagement(task);
    // the user knows of them
    for (const record of declined) left.delete(record);
    // the overlay names again what comes after the places
    this.#shared.textSubject.next(text);
    return { left, errors };
  }

  /** What the server may have already, and the user doesn't want to send again. */
  async #declined(): Promise<string[]> {
    const open: RecordIds = {};
    for (const kind of PLACE_KINDS) open[kind] = await this.#unclear.ids(kind);
    const warning = await this.#unclear.warning(open);
    if (!warning) return [];
    const text = (key: string) => this.#translate.instant(key);
    const answers = ['GENERAL.ALERTS.upload.again', 'GENERAL.ALERTS.upload.later'].map(text);
    const answer = await this.#overlays.choose(warning, text('GENERAL.ALERTS.confirm'), answers);
    if (answer === 0) return [];
    return PLACE_KINDS.flatMap((kind) => Array.from(open[kind]!, (id) => `${kind} ${id}`));
  }

  async #inBearbeitung(): Promise<number[]> {
    // a run that failed halfway may have left old ids
    await this.#objects.getObjekteArray();
    const here = this.#shared.objekte().filter(({ in_bearbeitung }) => in_bearbeitung === 1);
    return here.map(({ id }) => id);
  }

  /** Objects that are out for data collection, with all that lies in them. */
  async #objekteinBearbeitung(task: Running): Promise<void> {
    const ids = await this.#inBearbeitung();
    if (!ids.length) return;
    const sent = await logged('Update Objekt Fehler', this.#upload.objekthochladen(ids, task));
    const objekte = sent.map(({ neuID }) => neuID);
    await logged('Update Gebäude Fehler', this.#upload.gebhochladen(objekte, task));

    const quiet = { ...task, tasksBerechnungIgnorieren: true };
    await logged(
      'Update Räume Objekt in Beaebeitung Fehler',
      this.#upload.raumbuchhochladen({ objekte }, quiet),
    );
    await logged('Update Anlagen Fehler', this.#upload.anlagenhochladen({ objekte }, quiet));
    await logged('Update Anlagen Fehler', this.#upload.bauteilehochladen({ objekte }, quiet));
    await logged('Update Anlagen Fehler', this.#lock('objekt', objekte, task));
  }

  /** What was made or changed in the registers, in all other objects. */
  async #DBUpdatenGebManagement(task: Running): Promise<void> {
    const quiet = { ...task, tasksBerechnungIgnorieren: true, mark: 1 as const };
    // one without rooms would go up with nothing else
    await logged('Update Gebäude Fehler', this.#upload.direktgebhochladen(quiet));
    const rooms = await logged(
      'Update Räume Fehler',
      this.#upload.raumbuchhochladen('changed', quiet),
    );
    await this.#lockMarked('raeume', rooms, task);
    const installations = await logged(
      'Update Anlagen Fehler',
      this.#upload.anlagenhochladen('changed', quiet),
    );
    await this.#lockMarked('anlagen', installations, task);
    await logged('Update Anlagen Fehler', this.#upload.bauteilehochladen('changed', quiet));
  }

  /** New records had no id to lock, and those that were changed without a network have no lock. */
  async #lockMarked(
    kind: 'raeume' | 'anlagen',
    sent: readonly IdPair[],
    report: Report,
  ): Promise<void> {
    const ids = among(sent.map(({ neuID }) => neuID));
    const { rows } = await this.#db.query(
      qb
        .selectFrom(PLACES[kind].table as 'vrk_raumbuch')
        .select('id')
        .where('id', 'in', ids)
        .where('in_bearbeitung', '=', 1),
    );
    const marked = rows.map(({ id }) => id);
    await this.#lock(kind, marked, report);
  }

  async #lock(kind: LockKind, ids: readonly number[], { failed }: Report): Promise<void> {
    if (!ids.length) return;
    try {
      await this.#locks.IdsSperren(kind, ids, 1);
    } catch (error) {
      if (!isAnswer(error)) throw error;
      const text = this.#translate.instant('GENERAL.ALERTS.upload.notlocked');
      failed(new Error(`${text}: ${(error as Error).message}`, { cause: error }));
    }
  }
}

async function logged<T>(text: string, step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    log(text, error);
    throw error;
  }
}
