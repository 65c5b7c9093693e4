import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { PLACE_KINDS, type PlaceKind } from '../../elements/kinds';
import { log } from '../../log';
import { OverlaysService } from '../../screen/overlays.service';
import { Locks } from '../../server/locks';
import { SharedService } from '../../state/shared.service';
import { BeforeUpload } from '../../transfer/before/before-upload.service';
import { type RecordIds, UnclearAnswers } from '../../transfer/before/unclear-answers.service';
import { isAnswer } from '../../transfer/upload/record-post.service';
import { uploadMessage, UploadResults } from '../../transfer/upload/upload-results';
import { ObjectCache } from '../objects';
import { ChangeMarks } from '../register/change-marks.service';
import { changedIn, chosen } from './choices';
import { endMarks } from './end-marks';
import { ObjectLocks } from './object-locks.service';
import { PlaceSender, type UploadWay } from './sender.service';

type Running = UploadWay & { readonly results: UploadResults };

/**
 * Sends all places that were made or changed on the device, so that whatever goes up next can name
 * them by the server's ids. Objects stay out for data collection, and photos stay here, with the marks of
 * their records.
 */
@Injectable({ providedIn: 'root' })
export class UpdateRun {
  readonly #before = inject(BeforeUpload);
  readonly #changes = inject(ChangeMarks);
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);
  readonly #objectLocks = inject(ObjectLocks);
  readonly #objects = inject(ObjectCache);
  readonly #overlays = inject(OverlaysService);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearAnswers);
  readonly #upload = inject(PlaceSender);

  #running?: Promise<UploadResults>;

  /** All that can have to be asked about before a run: also uploads that begin with one ask at first. */
  async sends(): Promise<RecordIds> {
    const found: Partial<Record<PlaceKind, number[]>> = {};
    for (const kind of PLACE_KINDS) found[kind] = [...(await this.#unclear.ids(kind))];
    for (const kind of ['raeume', 'anlagen'] as const) {
      const { rows } = await this.#db.query(chosen(kind, 'changed'));
      found[kind]!.push(...rows.map(({ id }) => id));
    }
    const out = await this.#inBearbeitung();
    const changed = await changedIn(this.#db, out);
    for (const kind of PLACE_KINDS) found[kind]!.push(...changed[kind]);
    return { ...found, objekte: [...found.objekte!, ...out] };
  }

  /**
   * What the server doesn't take holds up only what lies in it: tell the user what `results` names.
   * What these keep stays. Started again while it runs, it stays one run.
   */
  async DBUpdaten(results: UploadResults): Promise<void> {
    this.#running ??= this.#run(results).finally(() => (this.#running = undefined));
    results.add(await this.#running);
  }

  /** A run of its own. Completes with what to tell the user, with an empty text when all went well. */
  async problems(results = new UploadResults()): Promise<string> {
    await this.alone(results);
    return uploadMessage(this.#translate, results);
  }

  /** A run that is no part of an upload, which would have asked before. */
  async alone(results: UploadResults): Promise<void> {
    this.#overlays.setwait(this.#translate.instant('GENERAL.ALERTS.upload.comparing'));
    await this.#before.settle(() => this.sends(), results);
    this.#overlays.setwait();
    await this.DBUpdaten(results);
  }

  async #run(given: UploadResults): Promise<UploadResults> {
    const text = this.#shared.textSubject.value;
    const results = new UploadResults();
    results.add(given);
    const task = { tosend: false, results, goesOn: true };
    await this.#objekteinBearbeitung(task);
    await this.#DBUpdatenGebManagement(task);
    // the overlay names again what comes after the places
    this.#shared.textSubject.next(text);
    return results;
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
    const sent = await logged('Update Objekt Fehler', this.#upload.send('objekte', ids, task));
    const objekte = sent.map(({ neuID }) => neuID);
    const locked = this.#objectLocks.lock(objekte);
    await locked.catch((error: unknown) => this.#notLocked(error, task));
    await logged('Update Gebäude Fehler', this.#upload.send('gebaeude', { objekte }, task));
    await logged(
      'Update Räume Objekt in Beaebeitung Fehler',
      this.#upload.send('raeume', { objekte }, task),
    );
    await logged('Update Anlagen Fehler', this.#upload.send('anlagen', { objekte }, task));
    await logged('Update Anlagen Fehler', this.#upload.send('teile', { objekte }, task));
  }

  /** What was made or changed in the registers, in all other objects. */
  async #DBUpdatenGebManagement(task: Running): Promise<void> {
    const way = { ...task, mark: 1 } as const;
    // one without rooms would go up with nothing else
    await logged('Update Gebäude Fehler', this.#upload.send('gebaeude', 'changed', way));
    await logged('Update Räume Fehler', this.#upload.send('raeume', 'changed', way));
    await this.#lockChanged(task);
    await logged('Update Anlagen Fehler', this.#upload.send('anlagen', 'changed', way));
    await this.#lockChanged(task);
    await logged('Update Anlagen Fehler', this.#upload.send('teile', 'changed', way));
    await this.#lockChanged(task);
    void this.#locks.endLeft();
  }

  /** New records had no id to lock, and those that were changed without a network have no lock. */
  async #lockChanged(task: Running): Promise<void> {
    await endMarks(this.#db);
    const error = await this.#changes.lock();
    if (error) this.#notLocked(error, task);
  }

  #notLocked(error: unknown, { results }: Running): void {
    if (!isAnswer(error)) throw error;
    const text = this.#translate.instant('GENERAL.ALERTS.upload.notlocked');
    results.tell(new Error(`${text}: ${(error as Error).message}`));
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
