import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { type Db, DbService } from '../../db/db.service';
import { PLACE_KINDS, SENT } from '../../elements/kinds';
import { addNotes, removeUnclear } from '../../elements/notes';
import { log } from '../../log';
import { LostAnswers } from '../../places/sync/lost-answers.service';
import { canBeCompared } from '../../records/entered-values';
import { knownOf } from '../../records/server-notes';
import { Server } from '../../server/call';
import { setKnown } from '../modules/put-away';
import { recordName } from '../upload/record-names';
import { RecordPost } from '../upload/record-post.service';
import { named, type UploadResults } from '../upload/upload-results';
import {
  askForCodes,
  askForFaults,
  MADE_KINDS,
  type MadeKind,
  type Matches,
  type SoughtKind,
  type There,
} from './known-again';
import { type RecordIds, UnclearAnswers, type UnclearRecord } from './unclear-answers.service';
import { UploadQuestion } from './upload-question.service';

type Found = readonly [UnclearRecord, There];
type Search = (records: readonly UnclearRecord[]) => Promise<Matches>;

/**
 * What an upload does first about new records whose last upload had no clear answer. The server is
 * asked where it can tell; only of the others the user decides. What stays here counts as `kept` in
 * the results, and holds back only what can't go up without it.
 */
@Injectable({ providedIn: 'root' })
export class UnclearUploads {
  readonly #db = inject(DbService);
  readonly #lost = inject(LostAnswers);
  readonly #post = inject(RecordPost);
  readonly #question = inject(UploadQuestion);
  readonly #server = inject(Server);
  readonly #translate = inject(TranslateService);
  readonly #unclear = inject(UnclearAnswers);

  /**
   * Asks the server: what it has goes up as a change, what it surely doesn't have as a new record.
   * Places have other ids afterwards. Completes with false when a question was left without an answer:
   * all that is open stays then.
   */
  async settle(records: RecordIds, results: UploadResults): Promise<boolean> {
    const open = await this.#unclear.among(records);
    const { rest, answered } = await this.#knowAgain(open, results);
    if (answered) return !rest.length || this.#decided(rest, results);
    keep(rest, results);
    return false;
  }

  /**
   * Call it before a download of the account, with what was sent ahead of it: a new place that the server has
   * and didn't name would come as another one, and nobody could tell any more.
   */
  async settlePlaces(results: UploadResults): Promise<void> {
    const ids = PLACE_KINDS.map(async (kind) => [kind, await this.#unclear.ids(kind)] as const);
    const places = await this.#unclear.among(Object.fromEntries(await Promise.all(ids)));
    const open = places.filter(({ kind, id }) => !results.isSettled(kind, id));
    await this.#knowAgain(open, results);
  }

  /** Completes with those that the server can't tell of, and whether the user has answered about the others. */
  async #knowAgain(
    open: readonly UnclearRecord[],
    results: UploadResults,
  ): Promise<{ rest: readonly UnclearRecord[]; answered: boolean }> {
    if (!open.length) return { rest: [], answered: true };
    const answers = await this.#ask(open);
    const found = (which: 'here' | 'alike') =>
      open.flatMap((record): Found[] => {
        const answer = answers.get(record);
        return answer?.is === which ? [[record, answer]] : [];
      });
    await this.#clear(open.filter((record) => answers.get(record)?.is === 'none'));
    const failed = await this.#take(found('here'));
    const undecided = await this.#decide(found('alike'), results);
    const rest = open.filter(
      (record) => !answers.has(record) || [...failed, ...(undecided ?? [])].includes(record),
    );
    return { rest, answered: !!undecided };
  }

  /** The one question about those that nobody can tell of. False when it was left without an answer. */
  async #decided(records: readonly UnclearRecord[], results: UploadResults): Promise<boolean> {
    const names = records.map(({ kind, row }) => recordName(this.#translate, kind, row));
    const answer = await this.#question.ask(this.#question.about('unclear', names), [
      'later',
      'again',
    ]);
    if (answer !== 'again') keep(records, results);
    return answer !== undefined;
  }

  async #ask(open: readonly UnclearRecord[]): Promise<Matches> {
    const places: Search = (those) => this.#lost.find(those);
    const coded =
      (kind: 'equipment' | 'energie'): Search =>
      (those) =>
        askForCodes(this.#server, this.#db, kind, those);
    const searches: Record<SoughtKind, Search> = {
      gebaeude: places,
      raeume: places,
      anlagen: places,
      teile: places,
      stoerungen: (those) => askForFaults(this.#server, this.#db, those),
      equipment: coded('equipment'),
      energie: coded('energie'),
    };
    const found = Array.from(new Set(Object.values(searches)), async (search) => {
      const records = open.filter(({ kind }) => searches[kind as SoughtKind] === search);
      if (!records.length) return [];
      // without an answer the user decides
      const answers = await search(records).catch((error) => log('unclear', error));
      return [...(answers ?? [])];
    });
    const answers = (await Promise.all(found)).flat();
    return new Map(answers.filter(([, { is }]) => is !== 'none' || !this.#post.mayBeLate()));
  }

  /** Gives records the server's ids. Completes with those that it failed for. */
  async #take(found: readonly Found[]): Promise<readonly UnclearRecord[]> {
    try {
      await this.#post.alone(async () => {
        await this.#lost.take(found);
        for (const kind of MADE_KINDS) {
          const own = found.filter(([record]) => record.kind === kind);
          if (own.length) await this.#db.transaction((tx) => takeRecords(tx, kind, own));
        }
        await this.#noteUnknown(found).catch((error) => log('noteUnknown', error));
      });
      return [];
    } catch (error) {
      log('unclear', error);
      return found.map(([record]) => record);
    }
  }

  /** Of what went up from a full storage nothing is noted: nobody can tell what others enter in it. */
  async #noteUnknown(found: readonly Found[]): Promise<void> {
    for (const kind of new Set(found.map(([record]) => record.kind))) {
      if (!canBeCompared(kind)) continue;
      const own = found.filter(([record]) => record.kind === kind);
      const isPlace = !(MADE_KINDS as readonly string[]).includes(kind);
      const ids = own.map(([{ id }, { online_id }]) => (isPlace ? online_id : id));
      const known = await knownOf(this.#db, kind, ids);
      const unknown = ids.filter((id) => !known.has(id));
      await this.#db.query(addNotes('notLocked', kind, unknown));
    }
  }

  /**
   * One in the same place can be a colleague's: his entries would be lost. Completes with those that it
   * failed for, with nothing when the question was left.
   */
  async #decide(
    found: readonly Found[],
    results: UploadResults,
  ): Promise<readonly UnclearRecord[] | undefined> {
    if (!found.length) return [];
    const records = found.map(([record]) => record);
    const names = found.map(([{ kind, row }, { name }]) =>
      recordName(this.#translate, kind, name ? { ...row, [SENT[kind].name]: name } : row),
    );
    const answer = await this.#question.ask(this.#question.about('alike', names), [
      'later',
      'other',
      'same',
    ]);
    if (answer === 'same') return this.#take(found);
    if (answer === 'other') await this.#clear(records);
    else keep(records, results);
    return answer && [];
  }

  async #clear(records: readonly UnclearRecord[]): Promise<void> {
    for (const kind of new Set(records.map((each) => each.kind))) {
      const own = records.filter((each) => each.kind === kind);
      await this.#unclear.clear(
        kind,
        own.map(({ id }) => id),
      );
    }
  }
}

function keep(records: readonly UnclearRecord[], results: UploadResults): void {
  for (const { kind, row } of records) results.set(named(kind, row), { is: 'kept' });
}

/** Their photos follow with the upload. */
async function takeRecords(tx: Db, kind: MadeKind, found: readonly Found[]): Promise<void> {
  const pairs = found.map(([{ id }, { online_id }]) => ({ altID: id, neuID: online_id }));
  const edited = found.filter(([, there]) => there.edited).map(([{ id }]) => id);
  await tx.querybatch([
    ...setKnown(kind, [], pairs),
    removeUnclear(
      kind,
      pairs.map(({ altID }) => altID),
    ),
    addNotes('notLocked', kind, edited),
  ]);
}
