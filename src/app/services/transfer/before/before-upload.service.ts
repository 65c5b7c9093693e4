import { inject, Injectable } from '@angular/core';

import type { UploadResults } from '../upload/upload-results';
import type { RecordIds } from './unclear-answers.service';
import { UnclearUploads } from './unclear-uploads.service';
import { UnguardedRecords } from './unguarded.service';

/**
 * Settles before an upload what could do harm: records that the server may have already, and those that
 * others may have changed. What stays here is in the results, and holds back only what can't go without it.
 */
@Injectable({ providedIn: 'root' })
export class BeforeUpload {
  readonly #unclear = inject(UnclearUploads);
  readonly #unguarded = inject(UnguardedRecords);

  /** Completes with false when a question was left without an answer: then nothing is to go up. */
  async settle(sends: () => Promise<RecordIds>, results: UploadResults): Promise<boolean> {
    const answered = await this.#unclear.settle(await sends(), results);
    // places can have other ids by now
    const late = await this.#unguarded.find(await sends(), results);
    if (answered) return !late.length || this.#unguarded.decided(late, results);
    // some runs go on without what stays
    await this.#unguarded.keep(late, results);
    return false;
  }
}
