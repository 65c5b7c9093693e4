import type { Db } from '../../db/db.service';
import type { PictureOwner } from '../../pictures/kinds';
import type { Pictures } from '../../pictures/pictures.service';

/**
 * What the server has sent, ready to be stored. `recordDelivery` makes it of records of one kind;
 * an evaluation, which brings records of several kinds, has its own.
 */
export interface Delivery {
  /** What is on the device already and would be replaced, though it is not the same. */
  clashes(db: Db): Promise<readonly Clash[]>;
  /** All that was entered would go, photos too; otherwise these stay. */
  readonly replacesAll?: boolean;
  /** Those with a server id in `stay` remain as they are here. */
  store(tx: Db, stay: ReadonlySet<number>): Promise<Stored>;
}

export interface Clash {
  readonly online_id: number;
  readonly name: string;
  /** It stays, whatever the server has. About the others the user decides. */
  readonly changed: boolean;
  /** The text that says why it can't be replaced, where users wouldn't expect that. */
  readonly why?: 'partly' | 'stays';
}

export interface Stored {
  /** How many of the wanted records are on the device now. */
  readonly count: number;
  readonly pictures: readonly PictureList[];
  /** What they name that isn't on the device, `unknownOf` says it: no page can show that. */
  readonly unknown?: readonly string[];
  /** Deletes the files of what was replaced. */
  removeFiles?(pictures: Pictures): Promise<void>;
}

/** The pictures that the server has of a record. */
export interface PictureList {
  /** What the server calls the kind of record. */
  readonly typ: string;
  /** With its server id as `onlineid`. */
  readonly owner: PictureOwner;
  readonly names: readonly string[];
}
