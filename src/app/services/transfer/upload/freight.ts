import type { LockKind } from '../../server/locks';
import type { RecordIds } from '../before/unclear-answers.service';
import type { Unwanted } from './unwanted.service';
import type { UploadResults } from './upload-results';

/** What goes up with one tap on an upload button. */
export interface Freight {
  /** Without one the upload starts at once, unless the server may have some of the records already. */
  readonly question?: string;
  /** The records that go up, with all that has to go up before them. */
  sends(): Promise<RecordIds>;
  /** Nobody has chosen the places among them. */
  readonly placesAlong?: true;
  /** Key of what the progress overlay says at first. */
  readonly text: string;
  /** What the records are locked as. */
  readonly lock: LockKind;
  /** Asked when the server left something out: do the locks end all the same? Without it they do. */
  readonly incomplete?: string;
  /** Gathers it all once the user has agreed. */
  load(): Promise<Load>;
  /**
   * Comes before the end of the locks, with the server ids that they are on: what others can change
   * from then on must not go up again.
   */
  done?(ids: readonly number[], results: UploadResults): Promise<unknown>;
  /** What the server's whole answer left out, if it could stay here for good. */
  unwanted?(results: UploadResults): Promise<readonly Unwanted[]>;
}

export interface Load {
  /** The queue ids of all pictures that will be due. */
  readonly pictures: readonly number[];
  /** The number of steps, with one for each picture. Without it the records are a single step. */
  readonly tasks?: number;
  /** Sends the records. Throwing ends the upload. */
  records(trip: Trip): Promise<Sent>;
  /** What hangs on the records and goes up once they are released. */
  further?(trip: Trip): Promise<unknown>;
}

interface Sent {
  /**
   * How many went up of those that the user has chosen: what went along isn't counted. Nothing when only
   * parts of them did.
   */
  readonly count: number | undefined;
  /** The server ids of those that nobody here works on any more. */
  readonly free: readonly number[];
}

/** An upload on its way. */
export interface Trip {
  readonly results: UploadResults;
  /** Ends the locks of what goes up along with the records, by server ids. */
  readonly release: (lock: LockKind, ids: readonly number[]) => Promise<unknown>;
}
