import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../db/db.service';
import { among, qb } from '../../db/statements';
import { type PlaceKind, PLACES } from '../../elements/kinds';
import { OBJECT_OF, UNSENT } from '../../elements/upload-state';
import { escapeText } from '../../formats/text';
import { log } from '../../log';
import { Protokoll } from '../../protokoll';
import { OverlaysService } from '../../screen/overlays.service';
import { ServerError } from '../../server/call';
import { ServerConnection } from '../../server/connection';
import { Locks } from '../../server/locks';
import { ObjectCache } from '../objects';
import { ObjectInfo } from './object-info';

interface Chosen {
  readonly id: number;
  readonly kurzname: string;
}

/**
 * Takes objects out for data collection: nobody else can, and what lies in them comes as the server
 * has it now. Covers the screen meanwhile and tells what goes wrong.
 */
@Injectable({ providedIn: 'root' })
export class CheckOut {
  readonly #connection = inject(ServerConnection);
  readonly #db = inject(DbService);
  readonly #info = inject(ObjectInfo);
  readonly #locks = inject(Locks);
  readonly #objects = inject(ObjectCache);
  readonly #overlays = inject(OverlaysService);
  readonly #protokoll = inject(Protokoll);
  readonly #translate = inject(TranslateService);

  /**
   * Before objects are chosen: completes with the ids of those that hold work which has to go up
   * first. With nothing when none can be taken out now.
   */
  prepare(): Promise<ReadonlySet<number> | undefined> {
    return this.#covered(async () => {
      const waiting = await holdingWork(this.#db);
      await this.#connection.checkConn();
      void this.#locks.endLeft();
      return waiting;
    });
  }

  /** All of them or none. Completes with true when they are out. */
  async checkOut(objekte: readonly Chosen[]): Promise<boolean> {
    const ids = objekte.map(({ id }) => id);
    const done = await this.#covered(async () => {
      const held = await this.#locks.heldByOthers('objekt', ids);
      const names = objekte.filter(({ id }) => held.has(id)).map(({ kurzname }) => kurzname);
      const problem = held.size ? this.#refusal(names) : await this.#take(ids);
      if (problem) await this.#tell(problem);
      return !problem;
    });
    if (!done) return false;
    for (const { kurzname } of objekte)
      await this.#protokoll.log(`Das Objekt ${kurzname} wurde heruntergeladen`);
    await this.#objects.getObjekteArray().catch((error) => log('getObjekteArray', error));
    return true;
  }

  /** Somebody else works on these. */
  #refusal(names: readonly string[]): string {
    const t = names.map((name) => ` - <b>${escapeText(name)}</b><br>`).join('');
    return this.#translate.instant('DA.OBJECTS.message3', { t });
  }

  /**
   * Completes with what went wrong, if anything did. They count as out only once all is here: the old
   * copy could go up over newer data.
   */
  async #take(ids: readonly number[]): Promise<string> {
    try {
      await this.#locks.lock('objekt', ids);
      await this.#info.objekinfotherunterladen(ids);
      await this.#db.query(
        qb.updateTable('vrk_objekte').set({ in_bearbeitung: 1 }).where('id', 'in', among(ids)),
      );
      return '';
    } catch (error) {
      log('herunterladen', error);
      const problems = [this.#reason(error)];
      // then nobody else gets at them, but this user can try again
      await this.#locks
        .release('objekt', ids)
        .catch(() => problems.push(this.#translate.instant('DA.OBJECTS.message5')));
      return problems.join('<br><br>');
    }
  }

  /** Completes with nothing after a failure. */
  async #covered<T>(work: () => Promise<T>): Promise<T | undefined> {
    this.#overlays.dowait();
    try {
      return await work();
    } catch (error) {
      log('herunterladen', error);
      await this.#tell(this.#reason(error));
      return undefined;
    } finally {
      this.#overlays.stopwait();
    }
  }

  /** The user can read what the server says, not what the database does. */
  #reason(error: unknown): string {
    const { cause, message } = error as Error;
    if (error instanceof ServerError && error.kind === 'offline')
      return this.#translate.instant('GENERAL.ALERTS.noconnection');
    if (error instanceof ServerError || cause instanceof ServerError) return escapeText(message);
    return this.#translate.instant('GENERAL.ALERTS.nosave');
  }

  #tell(text: string): Promise<void> {
    return this.#overlays.presentAlert(text, this.#translate.instant('GENERAL.ALERTS.attention'));
  }
}

/**
 * Objects with something new or changed: its copy here must not be replaced. New buildings and floors
 * stay, and go up with the object.
 */
async function holdingWork(db: Db): Promise<Set<number>> {
  const work = (kind: PlaceKind, which = 'true') =>
    `SELECT ${OBJECT_OF[kind]} AS objekt_id FROM ${PLACES[kind].table} WHERE ${UNSENT[kind]} AND ${which}`;
  const { rows } = await db.query<{ objekt_id: number }>({
    sql: [work('raeume', 'geschoss > 0'), work('anlagen'), work('teile')].join(' UNION '),
    parameters: [],
  });
  return new Set(rows.map(({ objekt_id }) => objekt_id));
}
