import { ApplicationRef, inject, Injectable, signal } from '@angular/core';

import { Store } from '../../../platform/store';
import { type Db, DbService } from '../../db/db.service';
import { log } from '../../log';
import { Pictures } from '../../pictures/pictures.service';
import { saveAnswer } from '../answers/answers';
import { type Attached, attachedTo, removeFiles } from '../answers/attached';
import {
  type Change,
  deleteAnswers,
  exchangeQuestion,
  hideQuestion,
  type Replacement,
  replacementsOf,
} from '../answers/change-question';
import type { Frage } from '../answers/question';
import { questionsOf } from '../answers/questions';
import { isUntouched } from '../answers/untouched';
import { type Evaluation, EVALUATIONS } from '../checks/kinds';
import type { AnswerCount } from '../counts/counts';
import { withCounts } from '../counts/progress';
import { isSame } from '../tree/nodes';
import type { TreeNode } from '../tree/tree-node';
import { countedTree, countsOf, type ElementCheck, elementsIn, readElement } from './element-check';
import { isLast, remember } from './last-element';
import { type Header, type Shown, Walk } from './walk';

type Element = Required<Shown<TreeNode>>;

/** The walk from element to element: rooms, installations, whatever has answers of its own. */
@Injectable()
export class ElementWalk extends Walk {
  readonly #app = inject(ApplicationRef);
  readonly #db = inject(DbService);
  readonly #store = inject(Store);
  readonly #pictures = inject(Pictures);

  readonly #itemList = signal<readonly TreeNode[]>([]);
  readonly #shown = signal<Element | undefined>(undefined);
  readonly #counts = signal<readonly AnswerCount[]>([]);
  readonly #loading = signal(false);
  readonly itemList = this.#itemList.asReadonly();
  readonly shown = this.#shown.asReadonly();
  /** The answers about the element that is shown, by category. */
  readonly counts = this.#counts.asReadonly();
  /** The user has chosen something else than what is still shown. */
  readonly loading = this.#loading.asReadonly();

  #check!: ElementCheck;
  readonly #askedAt = new WeakMap<Frage, Element>();
  /** May hold nothing but blank rows. */
  #visited?: Element;
  #taps = 0;

  /** Reads everything, and shows the element that was shown last if it is there. */
  async open(check: ElementCheck): Promise<void> {
    await this.next(async () => {
      const nodes = await countedTree(this.#db, check, await check.readTree(this.#db));
      this.#check = check;
      // its element may have got another id
      this.#visited = undefined;
      this.#itemList.set(nodes);
    });
    const node = elementsIn(this.itemList()).find((each) => isLast(this.#store, check, each));
    // its questions have the status counted once they are drawn
    if (node) return this.fragenladen(node);
    this.#shown.set(undefined);
    await this.next(() => this.#saveStatus());
  }

  /** After elements came or went. */
  changeTree(change: (nodes: readonly TreeNode[]) => readonly TreeNode[]): Promise<void> {
    return this.next(async () => {
      this.#itemList.set(await countedTree(this.#db, this.#check, change(this.itemList())));
      await this.#saveStatus();
    });
  }

  async fragenladen(node: TreeNode): Promise<void> {
    const tap = ++this.#taps;
    this.#loading.set(true);
    const left = await this.next(async () => {
      if (tap !== this.#taps) return undefined;
      const before = this.#visited;
      await this.#show(node).finally(() => this.#loading.set(tap !== this.#taps));
      return before;
    });
    if (!left || isSame(left.node, node)) return;
    // a number typed there while the next one loaded comes with the next drawing, and is stored first
    await this.#app.whenStable();
    await this.next(async () => {
      if (!isSame(left.node, this.#visited?.node)) await this.#clear(left);
    });
  }

  async updateFrage(frage: Frage): Promise<void> {
    const at = this.#askedAt.get(frage)!;
    try {
      await this.next(() => this.#write(at, (tx) => saveAnswer(tx, at.evaluated, frage)));
    } catch (error) {
      await this.#restore(frage, at).catch((again) => log('updateFrage', again));
      throw error;
    }
  }

  /**
   * Stores the main remark of the element that it was written for, whatever is shown by now. Of a text
   * that is still being typed the last state counts.
   */
  async changebem(header: Header, bemerkung: string): Promise<void> {
    header.bemerkung = bemerkung;
    await this.next(async () => {
      if (header.bemerkung === bemerkung)
        await this.#check.headers.save(this.#db, header.id, { bemerkung });
    });
  }

  /** Stores something else about an element that was shown when the user began. */
  change<T>(shown: Element, work: (tx: Db) => Promise<T>): Promise<T> {
    return this.next(() => this.#write(shown, work));
  }

  attachedTo(frage: Frage): Promise<Attached> {
    return attachedTo(this.#db, this.#askedAt.get(frage)!.evaluated, [frage.id]);
  }

  deactivatefrage(frage: Frage): Promise<void> {
    const hidden = !frage.disabled;
    return this.#changeQuestion(frage, (tx, at) =>
      hideQuestion(tx, { ...at, headers: this.#check.headers }, frage, hidden),
    );
  }

  replacementsOf(frage: Frage): Promise<Replacement[]> {
    const { questions, typ } = this.#check;
    const { asksWhatIsAnswered }: Evaluation = EVALUATIONS[typ];
    const shown = this.#askedAt.get(frage)!.fragen.map(({ id }) => id);
    const taken = asksWhatIsAnswered ? shown : [...questions, ...shown];
    return replacementsOf(this.#db, frage.ref, taken);
  }

  exchange(frage: Frage, by: Replacement): Promise<void> {
    return this.#changeQuestion(frage, (tx, at) =>
      exchangeQuestion(tx, { ...at, headers: this.#check.headers }, frage, by),
    );
  }

  protected async count(): Promise<void> {
    const shown = this.shown();
    if (shown) await this.#write(shown, async () => undefined);
  }

  lastItemReinigen(): Promise<void> {
    return this.next(async () => {
      if (this.#visited) await this.#clear(this.#visited);
    });
  }

  async #show(node: TreeNode): Promise<void> {
    const shown = await readElement(this.#db, this.#check, node);
    const counts = await countsOf(this.#db, this.#check, node);
    for (const frage of shown.fragen) this.#askedAt.set(frage, shown);
    this.#visited = shown;
    this.#counts.set(counts);
    this.#shown.set(shown);
    await remember(this.#store, this.#check, node);
  }

  /** The blank rows of an element that was only looked at go. */
  async #clear(at: Element): Promise<void> {
    const { headers, questions } = this.#check;
    if (!(await isUntouched(this.#db, at, questions))) return;
    await this.#write(at, async (tx) => {
      await tx.query(deleteAnswers(at.evaluated));
      await headers.remove?.(tx, at.header.id);
    });
  }

  async #changeQuestion(
    frage: Frage,
    work: (tx: Db, at: Element) => Promise<Change>,
  ): Promise<void> {
    const at = this.#askedAt.get(frage)!;
    await this.next(async () => {
      const change = await this.#write(at, (tx) => work(tx, at));
      Object.assign(frage, change.frage);
      Object.assign(at.header, change.header);
      if (change.detached) await removeFiles(this.#pictures, change.detached);
    });
  }

  /** Stores something about an element and, in the same step, how far it and the check are then. */
  async #write<T>({ node }: Element, work: (tx: Db) => Promise<T>): Promise<T> {
    const check = this.#check;
    const [result, nodes, counts] = await this.#db.transaction(async (tx) => {
      const done = await work(tx);
      const found = await countsOf(tx, check, node);
      const isCounted = (each: TreeNode) => isSame(each, node);
      const counted = withCounts(this.itemList(), found, check.progress, isCounted);
      await check.saveStatus(tx, elementsIn(counted));
      return [done, counted, found] as const;
    });
    this.#itemList.set(nodes);
    if (isSame(node, this.shown()?.node)) this.#counts.set(counts);
    return result;
  }

  #saveStatus(): Promise<void> {
    const elements = elementsIn(this.itemList());
    return this.#db.transaction((tx) => this.#check.saveStatus(tx, elements));
  }

  /** The question shows again what is stored. */
  async #restore(frage: Frage, { evaluated }: Element): Promise<void> {
    const asked = { questions: [frage.id], hidden: [] };
    const stored = await questionsOf(this.#db, evaluated, asked);
    Object.assign(frage, { ...stored.find(({ id }) => id === frage.id) });
  }
}
