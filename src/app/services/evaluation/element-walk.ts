import { inject, Injectable, signal } from '@angular/core';

import { Store } from '../../platform/store';
import { type Db, DbService } from '../db/db.service';
import { Pictures } from '../pictures/pictures.service';
import type { TreeNode } from '../places/tree-node';
import { live } from '../tools/live';
import { log } from '../tools/log';
import { type Evaluated, saveAnswer } from './answers';
import { type Attached, attachedTo, removeFiles } from './attached';
import {
  type Change,
  exchangeQuestion,
  hideQuestion,
  type Replacement,
  replacementsOf,
} from './change-question';
import { countAnswers, type Counted } from './counts';
import type { HeaderRow, Headers } from './headers';
import { isSame } from './nodes';
import { idOf, withCounts } from './progress';
import type { Frage } from './question';
import { questionsOf } from './questions';
import { questionIds, readIds, readQuestions } from './selection';
import { clearUntouched } from './untouched';
import { type Shown, Walk } from './walk';

/** What is a check's own in an evaluation of elements; all the rest is the walk. */
export interface ElementCheck extends Counted {
  readonly objekt_id: number;
  /** The questions of its template, and their number by category. */
  readonly questions: readonly number[];
  readonly asked: ReadonlyMap<number, number>;
  /** The store's entry with the element that was shown last. */
  readonly last: string;
  readonly headers: Headers;
  readTree(db: Db): Promise<TreeNode[]>;
  /** The category whose questions about the element are shown. */
  katref(node: TreeNode, header: HeaderRow): number;
  /** Stores how far it is, told by its elements. */
  saveStatus(tx: Db, elements: readonly TreeNode[]): Promise<void>;
}

/** The walk from element to element: rooms, installations, whatever has answers of its own. */
@Injectable()
export class ElementWalk extends Walk {
  readonly #db = inject(DbService);
  readonly #entries = inject(Store);
  readonly #pictures = inject(Pictures);

  readonly #itemList = signal<readonly TreeNode[]>([]);
  readonly #shown = signal<Shown<TreeNode> | undefined>(undefined);
  readonly itemList = this.#itemList.asReadonly();
  readonly shown = this.#shown.asReadonly();

  #check!: ElementCheck;
  readonly #askedAt = new WeakMap<Frage, Shown<TreeNode>>();
  /** May hold nothing but blank rows. */
  #visited?: Shown<TreeNode>;
  /** One step after the other: an answer must not meet an element whose rows are half deleted. */
  #last: Promise<unknown> = Promise.resolve();
  #taps = 0;
  #counting?: Promise<void>;

  /** Reads everything, and shows the element that was shown last if it is there. */
  async open(check: ElementCheck): Promise<void> {
    await this.#next(async () => {
      this.#check = check;
      // its element may have got another id
      this.#visited = undefined;
      await this.#setTree(await check.readTree(this.#db));
    });
    const last = Number(this.#entries.get(check.last));
    const node = this.itemList().find((each) => each.itemtyp && idOf(each) === last);
    if (node) await this.fragenladen(node);
    else this.#shown.set(undefined);
  }

  /** After elements came or went. */
  changeTree(change: (nodes: readonly TreeNode[]) => readonly TreeNode[]): Promise<void> {
    return this.#next(() => this.#setTree(change(this.itemList())));
  }

  fragenladen(node: TreeNode): Promise<void> {
    const tap = ++this.#taps;
    return this.#next(async () => {
      if (tap === this.#taps) await this.#show(node);
    });
  }

  async updateFrage(frage: Frage): Promise<void> {
    const at = this.#askedAt.get(frage)!;
    try {
      await this.#next(() => this.#write(at, (tx) => saveAnswer(tx, at.evaluated, frage)));
    } catch (error) {
      await this.#restore(frage, at).catch((again) => log('updateFrage', again));
      throw error;
    }
  }

  /** Stores the main remark of the element that is shown now, also when another one follows at once. */
  async changebem(bemerkung: string): Promise<void> {
    const header = this.shown()?.header;
    if (!header) return;
    await this.#next(() => this.#check.headers.save(this.#db, header.id, { bemerkung }));
    header.bemerkung = bemerkung;
  }

  attachedTo(frage: Frage): Promise<Attached> {
    return attachedTo(this.#db, this.#askedAt.get(frage)!.evaluated, [frage.id]);
  }

  deactivatefrage(frage: Frage): Promise<void> {
    const hidden = !frage.disabled;
    return this.#change(frage, (tx, place) => hideQuestion(tx, place, frage, hidden));
  }

  replacementsOf(frage: Frage): Promise<Replacement[]> {
    const shown = this.#askedAt.get(frage)!.fragen.map(({ id }) => id);
    return replacementsOf(this.#db, frage.ref, [...this.#check.questions, ...shown]);
  }

  exchange(frage: Frage, by: Replacement): Promise<void> {
    return this.#change(frage, (tx, place) => exchangeQuestion(tx, place, frage, by));
  }

  /** Asked several times in a row it counts once. */
  updateStatus(): Promise<void> {
    this.#counting ??= this.#next(async () => {
      this.#counting = undefined;
      const shown = this.shown();
      if (shown) await this.#write(shown, async () => undefined);
    });
    return this.#counting;
  }

  lastItemReinigen(): Promise<void> {
    return this.#next(() => this.#clear());
  }

  async #show(node: TreeNode): Promise<void> {
    if (!isSame(node, this.#visited?.node)) await this.#clear();
    const { typ, check, objekt_id, headers, questions, katref } = this.#check;
    const shown = await this.#db.transaction(async (tx) => {
      const header = await headers.open(tx, idOf(node));
      const evaluated: Evaluated = {
        typ,
        check,
        objekt_id,
        katref: katref(node, header),
        itemkompref: header.id,
        itemtyp: node.itemtyp,
        itemref: idOf(node),
      };
      const own = questionIds(readQuestions(header.quest_last));
      const fragen = await questionsOf(tx, evaluated, {
        questions: own.length ? own : questions,
        hidden: readIds(header.quest_hide),
      });
      return { node, evaluated, header: live(header), fragen };
    });
    for (const frage of shown.fragen) this.#askedAt.set(frage, shown);
    this.#visited = shown;
    this.#shown.set(shown);
    await this.#entries.set(this.#check.last, `${idOf(node)}`);
  }

  async #clear(): Promise<void> {
    const at = this.#visited;
    if (!at) return;
    const { headers, questions } = this.#check;
    await this.#write(at, (tx) => clearUntouched(tx, at, headers, questions));
  }

  async #change(
    frage: Frage,
    work: (tx: Db, place: Required<Shown<TreeNode>> & { headers: Headers }) => Promise<Change>,
  ): Promise<void> {
    const at = this.#askedAt.get(frage) as Required<Shown<TreeNode>>;
    const { headers } = this.#check;
    await this.#next(async () => {
      const change = await this.#write(at, (tx) => work(tx, { ...at, headers }));
      Object.assign(frage, change.frage);
      Object.assign(at.header, change.header);
      if (change.detached) await removeFiles(this.#pictures, change.detached);
    });
  }

  /** Stores something about an element and, in the same step, how far it and the check are then. */
  async #write<T>({ node }: Shown<TreeNode>, work: (tx: Db) => Promise<T>): Promise<T> {
    const check = this.#check;
    const [result, nodes] = await this.#db.transaction(async (tx) => {
      const done = await work(tx);
      const counts = await countAnswers(tx, check, node.itemtyp || 'raum_id', idOf(node));
      const counted = withCounts(this.itemList(), counts, check.asked, (each) =>
        isSame(each, node),
      );
      await check.saveStatus(tx, elementsIn(counted));
      return [done, counted] as const;
    });
    this.#itemList.set(nodes);
    return result;
  }

  async #setTree(nodes: readonly TreeNode[]): Promise<void> {
    const check = this.#check;
    let counted = nodes;
    for (const column of new Set(elementsIn(nodes).map(({ itemtyp }) => itemtyp)))
      if (column)
        counted = withCounts(
          counted,
          await countAnswers(this.#db, check, column),
          check.asked,
          ({ itemtyp }) => itemtyp === column,
        );
    await this.#db.transaction((tx) => check.saveStatus(tx, elementsIn(counted)));
    this.#itemList.set(counted);
  }

  /** The question shows again what is stored. */
  async #restore(frage: Frage, { evaluated }: Shown): Promise<void> {
    const asked = { questions: [frage.id], hidden: [] };
    const stored = await questionsOf(this.#db, evaluated, asked);
    Object.assign(frage, { ...stored.find(({ id }) => id === frage.id) });
  }

  #next<T>(step: () => Promise<T>): Promise<T> {
    const done = this.#last.then(step);
    this.#last = done.catch(() => undefined);
    return done;
  }
}

const elementsIn = (nodes: readonly TreeNode[]) => nodes.filter(({ itemtyp }) => itemtyp);
