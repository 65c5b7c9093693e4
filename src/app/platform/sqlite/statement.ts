export type SqlValue = string | number | null;

export interface Statement {
  readonly sql: string;
  readonly parameters: readonly unknown[];
}

/** One statement run for each row of values, prepared once. */
export interface ManyRows {
  readonly sql: string;
  readonly rows: readonly (readonly SqlValue[])[];
}

export interface ResultSet<Row> {
  readonly rows: Row[];
  /** The key of the inserted row; 0 when none was inserted. */
  readonly insertId: number;
  /** How many rows the statement wrote or deleted. */
  readonly changes: number;
}
