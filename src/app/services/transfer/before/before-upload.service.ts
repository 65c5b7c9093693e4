import { inject, Injectable } from '@angular/core';

import type { SentKind } from '../../elements/kinds';
import type { UploadResults } from '../upload/upload-results';
import type { Unguarded } from './changed-elsewhere';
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
  async settle(
    sends: () => Promise<RecordIds>,
    results: UploadResults,
    placesAlong = false,
  ): Promise<boolean> {
    const answered = await this.#unclear.settle(await sends(), results);
    const find = async () => {
      // what stays needn't be compared again
      const open = Object.entries(await sends()).map(([kind, ids]) => [
        kind,
        [...ids].filter((id) => !results.stays(kind as SentKind, id)),
      ]);
      const records = Object.fromEntries(open) as RecordIds;
      if (!placesAlong) return this.#unguarded.find(records, results);
      const { gebaeude, raeume, anlagen, teile, ...chosen } = records;
      const left = this.#unguarded.leave({ gebaeude, raeume, anlagen, teile }, results);
      return (await Promise.all([this.#unguarded.find(chosen, results), left]))[0];
    };
    // places can have other ids by now
    let late = await find();
    if (!answered) {
      // some runs go on without what stays
      await this.#unguarded.keep(late, results);
      return false;
    }
    const told = new Set<string>();
    while (late.length) {
      if (!(await this.#unguarded.decided(late, results))) return false;
      for (const change of late.flatMap(changesOf)) told.add(change);
      // a question can stand open for hours, and others go on working
      const now = await find();
      late = now.filter(
        (each) =>
          !results.stays(each.kind, each.id) && changesOf(each).some((change) => !told.has(change)),
      );
    }
    return true;
  }
}

/** What the question names, each as a text; that nobody can tell is one too. */
const changesOf = ({ kind, id, differences }: Unguarded): readonly string[] =>
  differences?.map(({ field, there }) => `${kind} ${id} ${field} ${there}`) ?? [`${kind} ${id}`];
