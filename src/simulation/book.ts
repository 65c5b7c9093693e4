import type { DeviceName } from './device';

/** Whoever works on the same server without the app: the user, and somebody else. */
export type Caller = 'tablet' | 'colleague';
type Who = DeviceName | Caller;

interface Entry {
  readonly text: string;
  readonly record: number;
  readonly column: string;
  readonly by: Who;
  /** What stood there, which its writer saw and replaced. */
  readonly before: readonly string[];
  stored: boolean;
  /** On this device the user has emptied the field since. */
  emptied?: DeviceName;
  /** Why it may be gone. */
  agreed?: string;
}

interface Photo {
  readonly name: string;
  readonly record: number;
  readonly by: DeviceName;
  stored: boolean;
  agreed?: string;
}

export interface Known {
  readonly nr: number;
  readonly kind: string;
  /** The check that it was found in. */
  within?: number;
  /** The user has sent it again though the server had it. */
  doubled?: boolean;
  /** Somebody has deleted it on the server, where nobody held it. */
  deleted?: boolean;
}

/** All that anybody has entered. Each text is there only once and names its record: "r12x40". */
export class Book {
  readonly records = new Map<number, Known>();
  readonly entries = new Map<string, Entry>();
  readonly photos: Photo[] = [];

  record(kind: string): Known {
    const known = { nr: this.records.size + 1, kind };
    this.records.set(known.nr, known);
    return known;
  }

  /** A new text for a column of the record, in which `before` stands. */
  write(record: number, column: string, before: unknown, by: Who, stored = true): string {
    const text = `r${record}x${this.entries.size + 1}`;
    const entry = { text, record, column, by, stored };
    this.entries.set(text, { ...entry, before: textsIn(before).slice(0, 1) });
    return text;
  }

  /** Somebody has put a record where it lies by now, which was `before`. */
  lies(texts: Iterable<string>, before: string | undefined, by: Who): void {
    for (const text of texts)
      if (text.includes('in') && text !== before) {
        const [record] = recordsIn(text);
        // more than one can have put it there, or it is back
        const all = [...(this.entries.get(text)?.before ?? []), ...(before ? [before] : [])];
        this.entries.set(text, { text, record, column: 'place', by, before: all, stored: true });
      }
  }

  photo(record: number, by: DeviceName): Photo {
    const photo = { name: `photo${this.photos.length + 1}.jpg`, record, by, stored: false };
    this.photos.push(photo);
    return photo;
  }

  /** What is in none of the `kept` texts, and was replaced by none of them. */
  lost(texts: Iterable<string>, kept: Iterable<string>): Entry[] {
    const safe = this.#withReplaced(kept);
    return [...this.#withReplaced(texts)]
      .filter((text) => !safe.has(text))
      .flatMap((text) => this.entries.get(text) ?? [])
      .filter(({ stored, agreed, emptied }) => stored && !agreed && !emptied);
  }

  /** The user has emptied the field in which it stands: all that stood there is gone for good. */
  empty(text: string, by: DeviceName): void {
    for (const each of this.#withReplaced([text])) this.entries.get(each)!.emptied ??= by;
  }

  /** He agrees that these stand there again. */
  fillAgain(texts: readonly string[]): void {
    for (const text of texts) this.entries.get(text)!.emptied = undefined;
  }

  /** The user agrees that these may go, but for what `kept` has. */
  agree(texts: Iterable<string>, kept: Iterable<string>, why: string): void {
    for (const entry of this.lost(texts, kept)) entry.agreed = why;
  }

  /** He gives up all that only this device has of these records. */
  giveUp(records: readonly number[], kept: Iterable<string>, why: string, by: DeviceName): void {
    const own = [...this.entries.values()].filter(({ record }) => records.includes(record));
    for (const entry of own) if (entry.emptied === by) entry.emptied = undefined;
    const texts = own.map(({ text }) => text);
    this.agree(texts, kept, why);
  }

  /** What lay in one of these lies nowhere. */
  giveUpPlaces(records: readonly number[], why: string): void {
    const inside = [...this.entries.keys()].filter((text) =>
      records.includes(Number(text.split('inr')[1])),
    );
    this.agree(inside, [], why);
  }

  /** Those of one device, or all. */
  giveUpPhotos(records: readonly number[], why: string, by?: DeviceName): void {
    for (const photo of this.photos)
      if (records.includes(photo.record) && (!by || photo.by === by)) photo.agreed ??= why;
  }

  #withReplaced(texts: Iterable<string>): Set<string> {
    const all = new Set(texts);
    // it grows meanwhile
    for (const text of all) for (const old of this.entries.get(text)?.before ?? []) all.add(old);
    return all;
  }
}

/** The texts of the book in a value of any form, also those that say where a record lies: "r12inr34". */
export const textsIn = (value: unknown): string[] =>
  String(value ?? '').match(/\br\d+(?:x\d+|inr?\d+)\b/g) ?? [];

export const recordsIn = (value: unknown): number[] => [
  ...new Set(textsIn(value).map((text) => Number.parseInt(text.slice(1)))),
];
