import type { Signal } from '@angular/core';

import type { Live } from '../../state/live';
import type { Evaluated } from '../answers/answers';
import type { Attached } from '../answers/attached';
import type { Replacement } from '../answers/change-question';
import type { Frage } from '../answers/question';
import type { HeaderRow } from '../checks/headers';
import type { MenuNode } from '../tree/nodes';
import type { TreeNode } from '../tree/tree-node';

export type Header = Live<HeaderRow>;

/** What is on the screen. It is replaced as a whole, so no answer can reach another element. */
export interface Shown<Node extends MenuNode = MenuNode> {
  /** As it was when it was opened; the walk's list has its colour. */
  readonly node: Node;
  readonly evaluated: Evaluated;
  /** A category of the check itself has none. */
  readonly header?: Header;
  readonly fragen: readonly Frage[];
}

/** Tells whether other questions are on the screen than before. */
export function shownPart(shown: Shown | undefined): string | undefined {
  const at = shown?.evaluated;
  return at && `${at.itemtyp} ${at.itemref} ${at.katref} ${at.itemkompref}`;
}

/**
 * An evaluation in progress: what there is to evaluate, in its colours, and the questions of the part
 * in hand. Its page provides it; side menu, frame and dialogs inject it and know no more of it.
 */
export abstract class Walk<Node extends MenuNode = TreeNode> {
  #last: Promise<unknown> = Promise.resolve();
  #counting?: Promise<void>;

  abstract readonly itemList: Signal<readonly Node[]>;
  abstract readonly shown: Signal<Shown<Node> | undefined>;
  /** Shows what the user has chosen. One at a time; of several taps the last one wins. */
  abstract fragenladen(node: Node): Promise<void>;
  /** Stores the answer where its question was asked, whatever is shown by now. */
  abstract updateFrage(frage: Frage): Promise<void>;
  /** What else was entered for a question: whoever hides or exchanges it loses that. */
  abstract attachedTo(frage: Frage): Promise<Attached>;
  /** Hides the question, or shows it again. */
  abstract deactivatefrage(frage: Frage): Promise<void>;
  abstract replacementsOf(frage: Frage): Promise<Replacement[]>;
  abstract exchange(frage: Frage, by: Replacement): Promise<void>;
  /** Before the page is left: an element that nothing was entered for loses its blank rows. */
  abstract lastItemReinigen(): Promise<void>;
  protected abstract count(): Promise<void>;

  /** Counts what is shown anew; asked several times in a row, once. */
  updateStatus(): Promise<void> {
    this.#counting ??= this.next(async () => {
      this.#counting = undefined;
      await this.count();
    });
    return this.#counting;
  }

  /** One step after the other: an answer must not meet rows that are half deleted. */
  protected next<T>(step: () => Promise<T>): Promise<T> {
    const done = this.#last.then(step);
    this.#last = done.catch(() => undefined);
    return done;
  }
}
