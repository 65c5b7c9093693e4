import { inject, Injectable } from '@angular/core';

import { Locks } from '../server/locks';
import { ObjectCache } from '../server/objects';
import { SharedService } from '../shared/shared.service';
import { log } from '../tools/log';
import { MasterDataUpload, type Task } from './master-data.service';
import { type Left, RecordPost } from './record-post.service';

/**
 * Sends all places that were made or changed on the device, so that whatever goes up next can name
 * them by the server's ids. Nobody's work ends with it: objects stay out for data collection,
 * changed records stay marked, photos and field values stay here.
 */
@Injectable({ providedIn: 'root' })
export class UpdateRun {
  readonly #locks = inject(Locks);
  readonly #objects = inject(ObjectCache);
  readonly #post = inject(RecordPost);
  readonly #shared = inject(SharedService);
  readonly #upload = inject(MasterDataUpload);

  #running?: Promise<void>;

  /** Started again while it runs, it stays one run. Fails with a text for the user. */
  DBUpdaten(): Promise<void> {
    return (this.#running ??= this.#run().finally(() => (this.#running = undefined)));
  }

  async #run(): Promise<void> {
    // what the server doesn't take holds up only what lies in it; the user learns of it at the end
    const left: Left = new Map();
    const task = { tosend: false, deletespez: false, left };
    await this.#objekteinBearbeitung(task);
    await this.#DBUpdatenGebManagement(task);
    if (left.size) throw this.#post.notConfirmed(left);
  }

  /** Objects that are out for data collection, with all that lies in them. */
  async #objekteinBearbeitung(task: Task): Promise<void> {
    // a run that failed halfway may have left old ids
    await this.#objects.getObjekteArray();
    const here = this.#shared.objekte().filter(({ in_bearbeitung }) => in_bearbeitung === 1);
    if (!here.length) return;
    const ids = here.map(({ id }) => id);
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
    await logged('Update Anlagen Fehler', this.#locks.IdsSperren('objekt', objekte, 1));
  }

  /** What was made or changed in the registers, in all other objects. */
  async #DBUpdatenGebManagement(task: Task): Promise<void> {
    const quiet = { ...task, tasksBerechnungIgnorieren: true, mark: 1 as const };
    await logged('Update Räume Fehler', this.#upload.raumbuchhochladen('changed', quiet));
    await logged('Update Anlagen Fehler', this.#upload.anlagenhochladen('changed', quiet));
    await logged('Update Anlagen Fehler', this.#upload.bauteilehochladen('changed', quiet));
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
