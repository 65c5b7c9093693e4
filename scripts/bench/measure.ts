import type { BrowserContext } from 'playwright-core';

/** What took how long in one run. */
export type Measure = ScreenMeasure | ShareMeasure;

/** Something that the user waits for. */
export interface ScreenMeasure {
  readonly name: string;
  readonly ms: number;
  /** The most milliseconds that it may take. */
  readonly limit: number;
}

/** Work with the database, beside what SQLite alone took for the same in the same run. */
export interface ShareMeasure {
  readonly name: string;
  readonly ms: number;
  readonly alone: number;
  /** How many times as long as SQLite alone it may take. */
  readonly bar: number;
}

/** What each `*.bench.ts` exports as `open`: prepares everything and gives the function that runs once. */
export type Open = (browser: BrowserContext) => Promise<() => Promise<Measure[]>>;
