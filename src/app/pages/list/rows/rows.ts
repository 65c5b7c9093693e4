import type { TrafficLight } from '../../../services/evaluation/counts/traffic-light';
import type { Selectable } from './selection';

/** A record as a list or the result of a search shows it; a list can have a row for each of its parts. */
export interface EntryRow extends Selectable {
  readonly id: number;
  /** 0 for one that the server doesn't know yet. */
  readonly online_id: number;
  readonly title: string;
  /** What stands below, each with the key of its name if it has one. */
  readonly lines: readonly {
    readonly label?: string;
    readonly badge?: string;
    readonly icon?: string;
    readonly text: string | null;
    /** What keeps the record from going up. */
    readonly warns?: boolean;
  }[];
  /** How urgent it is; empty when nobody knows. */
  readonly prio?: TrafficLight | '';
  /** How much of it is done. */
  readonly progress?: { readonly cls: TrafficLight; readonly text: string };
  /** It can't be opened or deleted from here. */
  readonly closed?: boolean;
  /** It can be deleted here though the server knows it. */
  readonly deletes?: true;
  /** The server may have stored it already, though it didn't say so. */
  readonly unclear?: boolean;
  /**
   * What the button for more about it shows, if it isn't general information: symbol and key of its
   * name. One that opens a part of its own has its name on it.
   */
  readonly more?: { readonly icon: string; readonly label: string; readonly named?: boolean };
  /** A button for what is done with it most: symbol and key of its name. */
  readonly act?: { readonly icon: string; readonly label: string };
  /** Heads the rows that follow and can't be opened; its lines say that there are none. */
  readonly heading?: 'gebaeude' | 'etage' | 'liste';
}

/** The ids of the ticked records, each once. */
export function tickedIds(rows: readonly EntryRow[]): number[] {
  return [...new Set(rows.filter(({ selected }) => selected).map(({ id }) => id))];
}

/** The new rows, but the old objects of those that are the same: a long list keeps its place by them. */
export function kept<Row extends EntryRow>(old: readonly Row[], rows: readonly Row[]): Row[] {
  const text = (row: Row) => JSON.stringify({ ...row, selected: false });
  const before = new Map(old.map((row) => [text(row), row]));
  const ids = new Set(old.map(({ id }) => id));
  return rows.map((row) => {
    const was = ids.has(row.id) ? before.get(text(row)) : undefined;
    if (was) was.selected = false;
    return was ?? row;
  });
}
