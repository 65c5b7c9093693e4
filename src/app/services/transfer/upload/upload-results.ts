import type { TranslateService } from '@ngx-translate/core';

import type { SentKind } from '../../elements/kinds';
import { grouped } from '../../lists/lists';
import { log } from '../../log';
import { ServerError } from '../../server/call';
import { isFloor, labelOf, listed, ownName } from './record-names';

/** A record by the id that it had before the upload, and by the name that users know. */
export interface NamedRecord {
  readonly kind: SentKind | 'akt';
  readonly id: number;
  readonly name: string;
  /** A floor, among the rooms. */
  readonly floor?: boolean;
}

/** What has to go up first or along with a record. */
export interface Holder extends NamedRecord {
  /** Key of the name of the list that it waits in. */
  readonly list: string;
}

/** Why a record can't go up yet, each the key of a text that says so of the names. */
type Hold =
  | 'colleague' // somebody else has it on the server
  | 'evaluationfirst' // it goes up with its evaluation
  | 'itemfirst' // it counts new equipment
  | 'objectgone' // its object was deleted here
  | 'partly' // the server has it, but not all that belongs to it
  | 'placefirst' // it names a place that the server doesn't know
  | 'withcheck'; // an activity isn't done without its check

/** What became of a record in an upload. Only what the reply named is sent. */
export type Outcome =
  | { readonly is: 'sent'; readonly online_id: number }
  | { readonly is: 'held'; readonly why: Hold; readonly by?: readonly Holder[] }
  /** The server surely hasn't stored it. */
  | { readonly is: 'refused'; readonly why: string }
  /**
   * No answer came or, where the server has `replied`, a whole one that didn't name it. That is told
   * in other words where the server had it before.
   */
  | { readonly is: 'unclear'; readonly replied?: 'new' | 'known' }
  /** It stays here, and the user knows: he was asked. One that only came `along` its own list asks about. */
  | { readonly is: 'kept'; readonly along?: true }
  /** The server has newer entries, and there are none from here: it doesn't go up. */
  | { readonly is: 'outdated'; readonly online_id: number };

type Result = NamedRecord & Outcome;

/** What an upload did, which its steps fill. `uploadMessage` tells the user. */
export class UploadResults {
  readonly #records = new Map<NamedRecord['kind'], Map<number, Result>>();
  readonly #problems = new Set<string>();
  /** Something stays that is no record of these. */
  rest = false;
  /** Photos stay that were to go along, and nothing else says so. */
  photos = false;

  set({ kind, id, name, floor }: NamedRecord, outcome: Outcome): void {
    const records = this.#records.get(kind) ?? new Map<number, Result>();
    this.#records.set(kind, records.set(id, { kind, id, name, floor, ...outcome }));
  }

  of({ kind, id }: Pick<NamedRecord, 'kind' | 'id'>): Result | undefined {
    return this.#records.get(kind)?.get(id);
  }

  /** True for what was tried, or held back, and isn't on the server. */
  stays(kind: NamedRecord['kind'], id: number): boolean {
    return (this.of({ kind, id })?.is ?? 'sent') !== 'sent';
  }

  /** It was settled before that it stays: no step sends it. Others may go with a later one. */
  isSettled(kind: NamedRecord['kind'], id: number): boolean {
    const result = this.of({ kind, id });
    return (
      result?.is === 'kept' ||
      result?.is === 'outdated' ||
      result?.is === 'refused' ||
      (result?.is === 'held' && result.why === 'colleague')
    );
  }

  /** Those that he was asked about. */
  kept(): Result[] {
    return this.#all().filter((each) => each.is === 'kept' && !each.along);
  }

  /** The ids of all these. */
  staying(kind: NamedRecord['kind']): number[] {
    return [...(this.#records.get(kind)?.keys() ?? [])].filter((id) => this.stays(kind, id));
  }

  /** What the server doesn't have afterwards, as far as the user has to be told. */
  get left(): Result[] {
    return this.#all().filter(({ is }) => is !== 'sent' && is !== 'kept');
  }

  /** The server's whole answer left it out, and may do so at every try. */
  leftOut(kind: NamedRecord['kind'], id: number): boolean {
    const result = this.of({ kind, id });
    return result?.is === 'unclear' && !!result.replied;
  }

  get problems(): ReadonlySet<string> {
    return this.#problems;
  }

  /** True when nothing stays that should have gone up. */
  get complete(): boolean {
    return !this.rest && !this.photos && !this.left.length;
  }

  /** A step has failed: what it was about stays. */
  failed(error: unknown): void {
    this.rest = true;
    this.tell(error);
  }

  /** Something went wrong that keeps no record here. */
  tell(error: unknown): void {
    log('hochladen', error);
    this.#problems.add(reasonOf(error));
  }

  /** The user was asked about all that is left. */
  keep(): void {
    this.rest ||= this.left.length > 0;
    for (const record of this.left) this.set(record, { is: 'kept' });
  }

  /** Takes over what a part of the upload did. */
  add(part: UploadResults): void {
    for (const record of part.#all()) this.set(record, record);
    for (const problem of part.problems) this.#problems.add(problem);
    this.rest ||= part.rest;
    this.photos ||= part.photos;
  }

  #all(): Result[] {
    return [...this.#records.values()].flatMap((records) => [...records.values()]);
  }
}

export function named(kind: SentKind, row: { readonly id: number }): NamedRecord {
  const name = String(ownName(kind, row) ?? '');
  return { kind, id: row.id, name, floor: isFloor(kind, row) };
}

/**
 * All that the user is told: how many records went up, what went wrong, and what stays, by the reason
 * for it. `count` is their number as he counts them; without it only what stays is told.
 */
export function uploadMessage(
  translate: TranslateService,
  results: UploadResults,
  count?: number,
): string {
  const { complete, left, problems } = results;
  const text = (key: string, values?: object): string =>
    translate.instant(`GENERAL.ALERTS.upload.${key}`, values);
  const names = (records: readonly NamedRecord[]) =>
    listed(new Set(records.map((each) => nameOf(translate, each))));

  const refused = grouped(left, (each) => (each.is === 'refused' && each.why ? [each.why] : []));
  const unclear = grouped(left, (each) =>
    each.is === 'unclear' ? [each.replied === 'known' ? 'nottaken' : 'notconfirmed'] : [],
  );
  const held = grouped(left, (each) => (each.is === 'held' ? [each.why] : []));
  return [
    summary(text, complete, count),
    results.photos && text('photosstay'),
    ...[...problems].filter((problem) => !refused.has(problem)),
    ...Array.from(refused, ([why, records]) => `${why}<br>${names(records)}`),
    ...Array.from(unclear, ([key, records]) => text(key, { names: names(records) })),
    ...Array.from(held, ([why, records]) => {
      const lists = grouped(holders(results, records), ({ list }) => [list]);
      const where = Array.from(lists, ([list, waiting]) =>
        text('waitsin', { list: translate.instant(list), names: names(waiting) }),
      );
      return [text(why, { names: names(records) }), ...where].join('<br>');
    }),
  ]
    .filter(Boolean)
    .join('<br><br>');
}

function summary(
  text: (key: string, values?: object) => string,
  complete: boolean,
  count?: number,
): string {
  if (count === 0) return text('kept');
  if (!count && complete) return '';
  const sent = count ? text(count === 1 ? 'sentone' : 'sent', { count }) : text('notall');
  return complete ? sent : `${sent} ${text('rest')}`;
}

/** What holds them back in the end: a room in a new building waits as long as that does. */
function holders(results: UploadResults, records: readonly Result[]): Holder[] {
  const found = new Set<Holder>();
  const seen = new Set<Result>();
  const follow = (record: Result) => {
    if (record.is !== 'held' || seen.has(record)) return;
    seen.add(record);
    for (const holder of record.by ?? []) {
      const result = results.of(holder);
      if (result?.is === 'held' && result.by?.length) follow(result);
      else if (result?.is !== 'sent') found.add(holder);
    }
  };
  records.forEach(follow);
  return [...found];
}

/** "Raum Keller" */
export function nameOf(translate: TranslateService, { kind, name, floor }: NamedRecord): string {
  const label = kind === 'akt' ? 'ACTIVITIES.activity' : labelOf(kind, floor);
  return `${translate.instant(label)} ${name}`.trim();
}

/** What the server said or how it can't be reached tells more than the step that failed by it. */
export function reasonOf(error: unknown): string {
  const { cause, message } = error as Error;
  return cause instanceof ServerError ? cause.message : message;
}
