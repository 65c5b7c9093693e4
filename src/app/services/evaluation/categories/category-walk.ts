/*
 * Holds the categories and questions of one check in memory and shows one category at a time
 * through signals. Opening a check or changing its categories reads everything again and merges it
 * into the question objects already held. Changes to single questions alter those objects in place
 * and store the answer together with the recounted progress in one transaction. Signals are set
 * after such a transaction has completed, so a failed one leaves the list as it was. `open` has to
 * come first, as the other steps read the check that it sets.
 */
import { inject, Injectable, signal } from '@angular/core';

import { type Db, DbService } from '../../db/db.service';
import { log } from '../../log';
import { Pictures } from '../../pictures/pictures.service';
import { type Evaluated, makeAnswers, saveAnswer } from '../answers/answers';
import { type Attached, attachedTo, removeFiles } from '../answers/attached';
import { type AnswerChange, type Replacement, replacementsOf } from '../answers/change-question';
import { failOf } from '../answers/levels';
import type { Frage } from '../answers/question';
import { type Shown, Walk } from '../walk/walk';
import { exchangeInCheck, hideInCheck } from './category-changes';
import { type Asked, type CategoryCheck, readCheck, saveProgress } from './category-check';
import { type CategoryNode, counted, firstIn, stillThere } from './category-list';
import { placeAmong } from './category-place';
import { answersTo, questionKey } from './category-questions';

/** The walk through the categories of a check, which is kept in memory as a whole. */
@Injectable()
export class CategoryWalk extends Walk<CategoryNode> {
  readonly #db = inject(DbService);
  readonly #pictures = inject(Pictures);

  readonly #itemList = signal<readonly CategoryNode[]>([]);
  readonly #shown = signal<Shown<CategoryNode> | undefined>(undefined);
  readonly itemList = this.#itemList.asReadonly();
  readonly shown = this.#shown.asReadonly();

  /**
   * Follows from the list and the shown node, so nothing has to update it by hand.
   */
  readonly #place = placeAmong(this.itemList, () => this.shown()?.node);
  readonly lists = this.#place.lists;
  readonly aktuell = this.#place.aktuell;
  readonly index = this.#place.index;

  #check!: CategoryCheck;
  #fragen: readonly Frage[] = [];
  /**
   * Questions with input on its way to the database. A fresh read must not overwrite them, see
   * `#take`.
   */
  readonly #unsaved = new Set<Frage>();

  /** Reads everything; what was shown before stays. */
  open(check: CategoryCheck): Promise<void> {
    return this.next(async () => {
      this.#check = check;
      this.#take(await readCheck(this.#db, check));
    });
  }

  /** To a category of this level, and to the first ones below it. */
  async changekat(level: 1 | 2 | 3, id: number, komp = -1): Promise<void> {
    // With `komp` left at -1 this finds the category itself: `changekat(3, 12)` skips a duplicate
    // with id 12 and `komp` 4. Without a match the shown category stays.
    const node = this.lists[level]().find((each) => each.id === id && each.komp === komp);
    if (node) this.#show(node);
  }

  async fragenladen(node: CategoryNode): Promise<void> {
    this.#show(node);
  }

  /** Those of a category, or of a duplicate. */
  fragenOf({ id, komp }: Pick<CategoryNode, 'id' | 'komp'>): Frage[] {
    // The array is new but the questions in it are the shared objects, so a change to one is seen
    // by the next count.
    return this.#fragen.filter((frage) => frage.ref === id && frage.komp === komp);
  }

  async updateFrage(frage: Frage): Promise<void> {
    const at = this.#evaluated(frage.ref, frage.komp);
    frage.fail = failOf(frage, this.#check.rule);
    // Marked before the step begins, so that a `#take` running until then keeps the new input.
    this.#unsaved.add(frage);
    try {
      await this.next(async () => {
        // a first tap can be quicker than the question box, which makes the rows
        if (!frage.stored) await makeAnswers(this.#db, at, [frage]);
        // The rows were made outside the transaction below; if that one fails they are still there
        // and must not be made twice.
        frage.stored = true;
        await this.#write((tx) => saveAnswer(tx, at, frage));
      });
    } catch (error) {
      // A failure to restore is only logged, so that the caller gets the error of the storing
      // itself.
      await this.#restore(frage).catch((again) => log('updateFrage', again));
      throw error;
    } finally {
      this.#unsaved.delete(frage);
    }
  }

  attachedTo(frage: Frage): Promise<Attached> {
    return attachedTo(this.#db, this.#evaluated(frage.ref, frage.komp), [frage.id]);
  }

  deactivatefrage(frage: Frage): Promise<void> {
    const hidden = !frage.disabled;
    return this.#changeQuestion(frage, (tx, at) => hideInCheck(tx, at, frage, hidden));
  }

  replacementsOf(frage: Frage): Promise<Replacement[]> {
    // Hidden questions count as taken too, since `fragenOf` does not leave them out.
    const taken = this.fragenOf({ id: frage.ref, komp: frage.komp }).map(({ id }) => id);
    return replacementsOf(this.#db, frage.ref, taken, this.#check.auditart);
  }

  exchange(frage: Frage, by: Replacement): Promise<void> {
    return this.#changeQuestion(frage, (tx, at) => exchangeInCheck(tx, at, frage, by));
  }

  protected count(): Promise<void> {
    // Even with nothing to store, `#write` counts again and saves the progress.
    return this.#write(async () => undefined);
  }

  /** Blank rows stay: only what is still being stored has to end. */
  lastItemReinigen(): Promise<void> {
    return this.next(async () => undefined);
  }

  /**
   * Stores a change of the categories themselves. What is shown stays, unless it has gone or `next`
   * names the duplicate to go on with.
   */
  async change<T>(work: (tx: Db) => Promise<T>, next?: (done: T) => number): Promise<T> {
    return this.next(async () => {
      const [done, asked] = await this.#db.transaction(async (tx) => {
        const result = await work(tx);
        // Read through `tx`, to see what `work` has just changed before it is committed.
        const read = await readCheck(tx, this.#check);
        await saveProgress(tx, this.#check, read.nodes);
        return [result, read] as const;
      });
      this.#take(asked);
      const komp = next?.(done);
      // Without `next`, `komp` is undefined and, like 0, matches nothing; then the choice made by
      // `#take` stands.
      const node = this.itemList().find((each) => komp && each.komp === komp);
      if (node) this.#show(node);
      return done;
    });
  }

  #take({ nodes, fragen }: Asked): void {
    const before = this.itemList();
    const shown = this.shown()?.node;
    const known = new Map(this.#fragen.map((frage) => [questionKey(frage), frage]));
    this.#fragen = fragen.map((frage) => {
      const own = known.get(questionKey(frage));
      if (own && this.#unsaved.has(own)) return own;
      // The old object is filled with the new values instead of being replaced, so whoever holds
      // the question goes on seeing its current state.
      return own ? Object.assign(own, frage) : frage;
    });
    // Has to be set before a node is chosen: `lists` and `#show` read the new list, while `before`
    // keeps the old one for `stillThere`.
    this.#itemList.set(nodes);
    const node = shown ? stillThere(before, nodes, shown) : this.lists[1]().at(0);
    if (node) this.#show(node);
    else this.#shown.set(undefined);
  }

  /** A category that has lost all below it has no questions. */
  #show(given: CategoryNode): void {
    const node = firstIn(this.itemList(), given);
    // Questions hang on level 3; for a node above it the category reference is 0.
    const evaluated = this.#evaluated(node.level === 3 ? node.id : 0, node.komp);
    this.#shown.set({ node, evaluated, fragen: this.fragenOf(node) });
  }

  #evaluated(katref: number, itemkompref: number): Evaluated {
    const { typ, check, objekt_id } = this.#check;
    return { typ, check, objekt_id, katref, itemkompref, itemtyp: '', itemref: 0 };
  }

  async #changeQuestion(
    frage: Frage,
    work: (tx: Db, at: Evaluated) => Promise<AnswerChange>,
  ): Promise<void> {
    // `work` runs inside the transaction and its result is put into the question before the
    // commit. This copy undoes that on failure, including the `id`: if question 5 was being
    // exchanged for 9, it is 5 again.
    const before = { ...frage };
    await this.next(async () => {
      const { detached } = await this.#write(async (tx) => {
        const change = await work(tx, this.#evaluated(frage.ref, frage.komp));
        // it counts in this step already
        Object.assign(frage, change.frage);
        return change;
      }).catch((error) => {
        Object.assign(frage, before);
        throw error;
      });
      // Files cannot be rolled back, so they go once the transaction that detached them has
      // succeeded.
      if (detached) await removeFiles(this.#pictures, detached);
    });
  }

  /** Stores something and, in the same step, how far the check is then. */
  async #write<T>(work: (tx: Db) => Promise<T>): Promise<T> {
    const [result, nodes] = await this.#db.transaction(async (tx) => {
      const done = await work(tx);
      // Counts from memory, not from the tables, so `work` must have brought the questions up to
      // date by now.
      const now = counted(this.itemList(), this.#fragen, this.#check.rule.jein);
      await saveProgress(tx, this.#check, now);
      return [done, now] as const;
    });
    this.#itemList.set(nodes);
    return result;
  }

  /** The question shows again what is stored. */
  async #restore(frage: Frage): Promise<void> {
    const stored = await answersTo(this.#db, this.#check);
    Object.assign(frage, stored(frage));
    // A count made meanwhile may have included the answer that was not stored.
    this.#itemList.set(counted(this.itemList(), this.#fragen, this.#check.rule.jein));
  }
}
