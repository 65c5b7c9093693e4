/** Ids of different kinds overlap on a device, so each pair says what it means. */
export interface Pair {
  readonly altID: number;
  /** A text, so that nobody relies on numbers. */
  readonly neuID: string;
  readonly typ: 'qs' | 'komp' | 'bew_rb' | 'bew_bba' | 'bew_bbt';
}

export const pair = (typ: Pair['typ'], altID: number, neuID: number): Pair => ({
  altID,
  neuID: String(neuID),
  typ,
});
