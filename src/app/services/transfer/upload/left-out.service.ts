import { inject, Injectable } from '@angular/core';

import { SENT } from '../../elements/kinds';
import { log } from '../../log';
import { type LockKind, Locks } from '../../server/locks';
import type { NamedRecord, UploadResults } from './upload-results';

/** A record that the server's whole answer didn't name. */
interface LeftOutRecord {
  readonly record: NamedRecord;
  /** What the server had it as; nothing for a new one. */
  readonly online_id: number | null;
}

/** What becomes of records that the server's whole answer left out. */
@Injectable({ providedIn: 'root' })
export class LeftOut {
  readonly #locks = inject(Locks);

  /** Those that a colleague has got hold of stay his; why the others were left out no call tells. */
  async settle(left: readonly LeftOutRecord[], results: UploadResults): Promise<void> {
    if (!left.length) return;
    const known = left.flatMap(({ online_id }) => ((online_id ?? 0) > 0 ? [online_id!] : []));
    const taken = await this.#takenOver(left[0].record.kind, known);
    for (const { record, online_id } of left)
      results.set(
        record,
        taken.has(online_id!)
          ? { is: 'held', why: 'colleague' }
          : { is: 'unclear', replied: known.includes(online_id!) ? 'known' : 'new' },
      );
  }

  async #takenOver(
    kind: NamedRecord['kind'],
    ids: readonly number[],
  ): Promise<ReadonlySet<number>> {
    const lock = kind === 'akt' ? kind : (SENT[kind] as { lock?: LockKind }).lock;
    try {
      return lock && ids.length ? await this.#locks.takenOver(lock, ids) : new Set();
    } catch (error) {
      log('takenOver', error);
      return new Set();
    }
  }
}
