import { inject, Injectable } from '@angular/core';

import { DbService } from '../../db/db.service';
import { addNotes, removeNotes } from '../../elements/notes';
import { Locks } from '../../server/locks';

/** Keeps objects from others that the server has, while what lies in them has yet to go up. */
@Injectable({ providedIn: 'root' })
export class ObjectLocks {
  readonly #db = inject(DbService);
  readonly #locks = inject(Locks);

  /** Call it as soon as they are there. Where it fails, the next upload asks about them. */
  async lock(ids: readonly number[]): Promise<void> {
    if (!ids.length) return;
    const held = await this.#locks.held('objekt', ids);
    const open = ids.filter((id) => !held.has(id));
    await this.#db.query(addNotes('notLocked', 'objekte', open));
    await this.#locks.lock('objekt', ids);
    await this.#db.query(removeNotes('notLocked', 'objekte', open));
  }
}
