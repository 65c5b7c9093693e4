/** What goes wrong instead of a good answer. "Stored" says whether the server did its work before. */
export const FAULTS = {
  errorBefore: 'status 500, nothing stored',
  errorAfter: 'status 500, though stored',
  cutRequest: 'the line breaks while the request is halfway up; nothing stored',
  cutReply: 'the line breaks while the answer is halfway down, though stored',
  trickles: 'the answer comes down byte by byte, though stored',
  noReply: 'no answer ever comes, though stored',
  slow: 'answers after `ms` milliseconds (3000)',
  loginPage: 'status 200 with the sign-in page of a Wi-Fi; nothing stored',
  emptyReply: 'status 200 with `{}`, though stored',
  omits: 'stored, but the pair of the record `id` is missing in the reply; without an `id` all are',
  skips: 'stores all but the record `id`, which is missing in the reply too',
  lacks: 'a good answer, but without its part `part`',
  unknownToken: 'refuses the login token',
} as const;

export type FaultKind = keyof typeof FAULTS;

export interface Fault {
  readonly kind: FaultKind;
  readonly ms?: number;
  readonly id?: number;
  readonly part?: string;
  /** Where ids are omitted of several kinds: of which one. */
  readonly typ?: string;
  /** So many calls of the name go well first: all kinds of places go up under one name. */
  readonly after?: number;
}

/** Faults that wait for their call, each for the given number of times. */
export class FaultSwitch {
  #waiting: { call: string; fault: Fault; after: number; times: number }[] = [];

  set(call: string, fault: Fault, times = 1): void {
    this.#waiting.push({ call, fault, after: fault.after ?? 0, times });
  }

  clear(): void {
    this.#waiting = [];
  }

  /** The fault of this call, if one waits; it is used up by asking. */
  take(call: string): Fault | undefined {
    const waiting = this.#waiting.filter((each) => each.call === call || each.call === '*');
    const found = waiting.find(({ after }) => after <= 0);
    for (const each of waiting) each.after--;
    if (found && --found.times <= 0) this.#waiting.splice(this.#waiting.indexOf(found), 1);
    return found?.fault;
  }
}
