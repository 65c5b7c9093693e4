import { forgetRecords, readRecords, type RecordInsert, rowsOf } from './records';
import { serve } from './serve';

/** For phones, where the database takes its rows from the page: in parts, ready to be bound. */
const operations = {
  readRecords,
  rows: ({ id, insert, start, end }: Part) => JSON.stringify(rowsOf(id, insert, start, end)),
  forgetRecords,
};

interface Part {
  readonly id: number;
  readonly insert: RecordInsert;
  readonly start: number;
  readonly end: number;
}

export type RecordOperations = typeof operations;

serve(operations);
