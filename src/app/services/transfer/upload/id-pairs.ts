/** A record that the server has stored. The ids are equal when it knew the record already. */
export interface IdPair {
  /** Its id on the device until now. */
  readonly altID: number;
  readonly neuID: number;
  /** The floor of a room that was new to the server. */
  readonly neuGeschossID?: number;
}

/** The id that a record has now; none when the upload didn't name it. */
export function serverId(pairs: readonly IdPair[], id: number): number | undefined {
  return pairs.find(({ altID }) => altID === id)?.neuID;
}
