import { computed, effect, inject, Injectable, signal } from '@angular/core';

import { DbService } from '../../../services/db/db.service';
import type { TrafficLight } from '../../../services/evaluation/counts/traffic-light';
import { log } from '../../../services/log';
import { type Answer, answerOf, textOf } from './answers';
import {
  type AnswerRow,
  elementColours,
  elementKey,
  elementKeyOf,
  questionsColour,
  type TaskElement,
} from './elements';
import { lastShown, noteShown } from './shown-element';
import { answerRows, enteredIn, keepAnswers, openElement, saveTat } from './stored-answers';
import { loadTask, type Task, type TaskCategory } from './task-data';

/** An element and the categories of the second and third level; 0 for none. */
interface View {
  readonly element: TaskElement | undefined;
  readonly k2: number;
  readonly k3: number;
}

const NOWHERE: View = { element: undefined, k2: 0, k3: 0 };

/** The task in hand, and the answers about one of its elements. */
@Injectable()
export class TaskStore {
  readonly #db = inject(DbService);

  readonly task = signal<Task | undefined>(undefined);
  /** All stored answers. */
  readonly #rows = signal<readonly AnswerRow[]>([]);
  /** Where the user has gone, and where the answers are from, which follow once they are loaded. */
  readonly #view = signal(NOWHERE);
  readonly #shown = signal(NOWHERE);
  readonly answers = signal<readonly Answer[]>([]);

  readonly element = computed(() => this.#view().element);
  readonly k2 = computed(() => this.#view().k2);
  readonly k3 = computed(() => this.#view().k3);
  readonly #saving = signal(false);
  /** They are still those of another element or category, or being confirmed: nobody may change them now. */
  readonly loading = computed(() => this.#saving() || this.#view() !== this.#shown());

  readonly cat2l = computed(() => this.#categories(2));
  readonly cat3l = computed(() => this.#below(this.k2()));
  readonly #colours = computed(() => elementColours(this.#rows()));
  readonly confirmed = computed(() => this.answers().some(({ bt }) => bt));

  /** The shown answers as the database has them. */
  #kept = contentOf([]);
  #keeping: Promise<unknown> = Promise.resolve();

  constructor() {
    effect(() => {
      contentOf(this.answers());
      void this.#keepOrLog();
    });
  }

  /**
   * Shows the element at which the task was opened or left by a sudden end, else the first one. Completes
   * with false when the device has no such task.
   */
  async open(akt_id: number): Promise<boolean> {
    const task = await loadTask(this.#db, akt_id);
    if (!task) return false;
    this.#rows.set(await answerRows(this.#db, task));
    const shown = await lastShown(this.#db, akt_id);
    this.task.set(task);
    const k2 = this.cat2l().at(0)?.id ?? 0;
    const element = task.secuency.find((each) => elementKey(each) === shown) ?? task.secuency.at(0);
    await this.#show({ element, k2, k3: this.#firstBelow(k2) });
    return true;
  }

  /** The task opens at its first element next. Nobody has to wait for the note of that. */
  leave(): void {
    const task = this.task();
    if (task) noteShown(this.#db, task.akt_id).catch((error) => log('noteShown', error));
  }

  show(element: TaskElement): Promise<void> {
    return this.#show({ ...this.#view(), element });
  }

  showGroup(k2: number): Promise<void> {
    return this.#show({ ...this.#view(), k2, k3: this.#firstBelow(k2) });
  }

  showCategory(k3: number): Promise<void> {
    return this.#show({ ...this.#view(), k3 });
  }

  /** Of several calls in a row the last one counts. */
  async #show(view: View): Promise<void> {
    this.#view.set(view);
    const { element } = view;
    try {
      await this.#keepOrLog();
      const rows = element ? await openElement(this.#db, this.task()!, element) : [];
      if (element) this.#take(element, rows);
      if (this.#view() !== view) return;
      this.#showAnswers(rows);
      this.#shown.set(view);
      noteShown(this.#db, this.task()!.akt_id, element).catch((error) => log('noteShown', error));
    } catch (error) {
      if (this.#view() === view) this.#view.set(this.#shown());
      throw error;
    }
  }

  /** Stores the shown answers. They stay with their element, whatever is shown by the end. */
  async save(bt: boolean): Promise<void> {
    const [task, element, answers] = [this.task()!, this.#shown().element!, this.answers()];
    this.#saving.set(true);
    try {
      const entered = contentOf(answers);
      await saveTat(this.#db, task, element, answers, bt);
      for (const answer of answers) answer.bt = bt;
      if (this.answers() === answers) this.#kept = entered;
      this.#take(element, await openElement(this.#db, task, element));
    } finally {
      this.#saving.set(false);
    }
  }

  /**
   * Completes once all that is entered is stored, still to be confirmed. One step follows the other: of
   * letters that are typed meanwhile the last one counts.
   */
  keep(): Promise<void> {
    const kept = this.#keeping.then(() => this.#keep());
    this.#keeping = kept.catch(() => undefined);
    return kept;
  }

  /** What failed is still `unsaved`: the user is told before it is left. */
  #keepOrLog(): Promise<void> {
    return this.keep().catch((error) => log('keepAnswers', error));
  }

  async #keep(): Promise<void> {
    const [element, answers] = [this.#shown().element, this.answers()];
    const entered = contentOf(answers);
    if (!element || entered === this.#kept) return;
    await keepAnswers(this.#db, this.task()!, element, answers.map(enteredIn));
    if (this.answers() === answers) this.#kept = entered;
  }

  /** Is anything entered that isn't stored yet? */
  unsaved(): boolean {
    return contentOf(this.answers()) !== this.#kept;
  }

  colourOf(element: Pick<TaskElement, 'rid' | 'typ'>): TrafficLight {
    return this.#colours().get(elementKey(element)) ?? 'rc';
  }

  /** Over all elements; a group has the questions of its categories. */
  colourOfCategory({ id, level }: TaskCategory): TrafficLight {
    const { questions, secuency, categories } = this.task()!;
    const below = level === 3 ? [id] : categories.filter(({ ref }) => ref === id).map((c) => c.id);
    const own = questions.filter(({ ref }) => below.includes(ref)).map((question) => question.id);
    return questionsColour(own, secuency.length, this.#rows());
  }

  #categories(level: number): TaskCategory[] {
    return (this.task()?.categories ?? []).filter((each) => each.level === level);
  }

  #below(k2: number): TaskCategory[] {
    return this.#categories(3).filter(({ ref }) => ref === k2);
  }

  #firstBelow(k2: number): number {
    return this.#below(k2).at(0)?.id ?? 0;
  }

  #showAnswers(rows: readonly AnswerRow[]): void {
    const shown = this.task()!.questions.filter(({ ref }) => ref === this.k3());
    const answers = shown
      .map((question) =>
        answerOf(
          question,
          rows.find(({ txq_quest_id }) => txq_quest_id === question.id),
        ),
      )
      .sort((a, b) => a.question.name.localeCompare(b.question.name));
    this.#kept = contentOf(answers);
    this.answers.set(answers);
  }

  #take(element: TaskElement, rows: readonly AnswerRow[]): void {
    const key = elementKey(element);
    this.#rows.update((all) => [...all.filter((row) => elementKeyOf(row) !== key), ...rows]);
  }
}

function contentOf(answers: readonly Answer[]): string {
  return JSON.stringify(answers.map((answer) => [textOf(answer), answer.bem]));
}
