import { computed, inject, Injectable, signal } from '@angular/core';

import { DbService } from '../../../services/db/db.service';
import type { TrafficLight } from '../../../services/tools/traffic-light';
import { type Answer, answerOf, textOf } from './answers';
import {
  type AnswerRow,
  elementColours,
  elementOf,
  keyOf,
  questionsColour,
  type TaskElement,
} from './elements';
import { answerRows, type Category, loadTask, openElement, saveTat, type Task } from './task-data';

/** The task in hand, and the answers about one of its elements. */
@Injectable()
export class TaskStore {
  readonly #db = inject(DbService);

  readonly task = signal<Task | undefined>(undefined);
  /** All stored answers. */
  readonly #rows = signal<readonly AnswerRow[]>([]);
  /** What is shown: the questions of a category of the third level about an element. */
  readonly element = signal<TaskElement | undefined>(undefined);
  readonly k2 = signal(0);
  readonly k3 = signal(0);
  readonly answers = signal<readonly Answer[]>([]);

  readonly cat2l = computed(() => this.#categories(2));
  readonly cat3l = computed(() => this.#categories(3).filter(({ ref }) => ref === this.k2()));
  readonly #colours = computed(() => elementColours(this.#rows()));
  readonly confirmed = computed(() => this.answers().some(({ bt }) => bt));

  #stored = '';
  #shows = 0;

  /** Shows the first element. Completes with false when the device has no such task. */
  async open(akt_id: number): Promise<boolean> {
    const task = await loadTask(this.#db, akt_id);
    if (!task) return false;
    this.#rows.set(await answerRows(this.#db, task));
    this.task.set(task);
    this.#chooseGroup(this.cat2l().at(0)?.id ?? 0);
    await this.show(task.secuency.at(0));
    return true;
  }

  /** Of several calls in a row the last one counts. */
  async show(element: TaskElement | undefined): Promise<void> {
    const show = ++this.#shows;
    if (!element) return;
    const rows = await openElement(this.#db, this.task()!, element);
    this.#take(element, rows);
    if (show !== this.#shows) return;
    this.element.set(element);
    this.#showAnswers(rows);
  }

  showGroup(k2: number): Promise<void> {
    this.#chooseGroup(k2);
    return this.show(this.element());
  }

  showCategory(k3: number): Promise<void> {
    this.k3.set(k3);
    return this.show(this.element());
  }

  /** Stores the shown answers. They stay with their element, whatever is shown by the end. */
  async save(bt: boolean): Promise<void> {
    const [task, element, answers] = [this.task()!, this.element()!, this.answers()];
    const entered = contentOf(answers);
    await saveTat(this.#db, task, element, answers, bt);
    for (const answer of answers) answer.bt = bt;
    if (this.answers() === answers) this.#stored = entered;
    this.#take(element, await openElement(this.#db, task, element));
  }

  /** Is anything entered that was never stored? */
  unsaved(): boolean {
    return contentOf(this.answers()) !== this.#stored;
  }

  colourOf(element: Pick<TaskElement, 'rid' | 'typ'>): TrafficLight {
    return this.#colours().get(keyOf(element)) ?? 'rc';
  }

  /** Over all elements; a group has the questions of its categories. */
  colourOfCategory({ id, level }: Category): TrafficLight {
    const { questions, secuency, categories } = this.task()!;
    const below = level === 3 ? [id] : categories.filter(({ ref }) => ref === id).map((c) => c.id);
    const own = questions.filter(({ ref }) => below.includes(ref)).map((question) => question.id);
    return questionsColour(own, secuency.length, this.#rows());
  }

  #categories(level: number): Category[] {
    return (this.task()?.categories ?? []).filter((each) => each.level === level);
  }

  #chooseGroup(k2: number): void {
    this.k2.set(k2);
    this.k3.set(this.cat3l().at(0)?.id ?? 0);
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
    this.#stored = contentOf(answers);
    this.answers.set(answers);
  }

  #take(element: TaskElement, rows: readonly AnswerRow[]): void {
    const key = keyOf(element);
    this.#rows.update((all) => [...all.filter((row) => elementOf(row) !== key), ...rows]);
  }
}

function contentOf(answers: readonly Answer[]): string {
  return JSON.stringify(answers.map((answer) => [rawOf(answer), answer.bem]));
}

/** Also of a number that can't be stored yet. */
function rawOf(answer: Answer): unknown {
  const { value } = answer.spez;
  return value instanceof Object ? value : textOf(answer);
}
