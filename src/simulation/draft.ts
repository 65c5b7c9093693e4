import { textsIn } from './book';
import { DAYS, PLACE, valueFor, valueOf } from './kinds';
import type { Simulation } from './simulation';

/** What the user is entering, until it is known what of it was stored. */
export class Draft {
  readonly #sim: Simulation;
  readonly #written: string[] = [];
  readonly #emptied: string[] = [];
  /** Where the records were before. */
  readonly #places = new Map<number, string | undefined>();
  #stored = false;

  constructor(sim: Simulation) {
    this.#sim = sim;
  }

  /** New texts for columns of a record, whose old ones he sees; `id` 0 is a new record. */
  async fill(kind: string, nr: number, id: number, columns: readonly string[], empties = false) {
    const texts: Record<string, string> = {};
    this.#places.set(nr, id ? textsIn(await this.#before(kind, id, PLACE)).at(0) : undefined);
    for (const column of columns) {
      const before = id ? await this.#before(kind, id, column) : '';
      const old = textsIn(before);
      const goes = empties && old.length > 0 && !DAYS.includes(column);
      if (goes) this.#emptied.push(...old);
      const text = goes ? '' : this.write(nr, column, before);
      texts[column] = valueFor(column, text);
    }
    this.#sim.note(`  enters ${kind} r${nr} ${id}: ${JSON.stringify(texts)}`);
    return texts;
  }

  async #before(kind: string, id: number, column: string): Promise<unknown> {
    const rows = await this.#sim.device.rows<{ value: unknown }>(valueOf(kind, column), id);
    return rows.at(0)?.value;
  }

  write(nr: number, column: string, before: unknown): string {
    const { book, device } = this.#sim;
    const text = book.write(nr, column, before, device.name, false);
    this.#written.push(text);
    return text;
  }

  async store(work: (draft: Draft) => Promise<unknown>): Promise<void> {
    try {
      this.#stored = Boolean(await work(this));
    } catch (error) {
      this.#sim.note(`  not stored: ${error}`);
    }
  }

  async settle(): Promise<void> {
    const { book, device, problems } = this.#sim;
    const stands = async (text: string) => {
      const { here, there } = await this.#sim.textsOf([book.entries.get(text)!.record]);
      return here.includes(text) || there.includes(text);
    };
    for (const text of this.#written) {
      const there = await stands(text);
      if (this.#stored && !there) problems.push(`LOST ${text}, which the app called stored`);
      book.entries.get(text)!.stored = there;
    }
    for (const [nr, before] of this.#places)
      book.lies((await this.#sim.textsOf([nr])).here, before, device.name);
    for (const text of this.#emptied) {
      // of one whose answer got lost there can be a downloaded copy
      const { here } = await this.#sim.both(book.entries.get(text)!.record);
      if (!here.length || here.some(({ texts }) => !textsIn(texts).includes(text)))
        book.empty(text, device.name);
      else if (this.#stored)
        problems.push(`LOST that ${text} was emptied, which the app called stored`);
    }
  }
}
