import { folded, sortItems } from './lists';

export type Id = number | string;

/** One of several, by the name that it is shown with. */
export interface Choice {
  readonly id: Id;
  readonly name: string;
  /** Second line in their list. */
  readonly detail?: string;
}

export interface ListRow {
  readonly id: Id;
  readonly text: string;
  /** Second line. */
  readonly detail?: string;
  /** Heads the rows that follow it and can't be chosen. */
  readonly header?: boolean;
}

/** An entry of the grouped select as its owner builds it. */
export interface SelectItem {
  readonly id: Id;
  readonly text: string;
  /** What the search looks into. */
  readonly beschsuche: string;
  readonly besch?: string;
}

export interface SelectGroup extends Omit<SelectItem, 'besch'> {
  readonly besch: SelectItem[];
}

interface Found {
  readonly row: ListRow;
  /** The search text in small letters, made once: a search must keep up with the typing. */
  readonly key: string;
}

interface Section {
  /** Without a match here the whole section is hidden. */
  readonly head?: Found;
  readonly entries: readonly Found[];
}

type Search = (text: string) => ListRow[];

function searchIn(sections: readonly Section[]): Search {
  return (text) => {
    const wanted = folded(text.trim());
    const rows: ListRow[] = [];
    for (const { head, entries } of sections) {
      if (head && !head.key.includes(wanted)) continue;
      if (head) rows.push(head.row);
      for (const { row, key } of entries) if (key.includes(wanted)) rows.push(row);
    }
    return rows;
  };
}

function found({ id, text, beschsuche, besch }: SelectItem): Found {
  const repeats = besch === '' || beschsuche === text;
  return { row: { id, text, detail: repeats ? '' : beschsuche }, key: folded(beschsuche) };
}

/** The rows one of whose lines contains the search text. */
export function searchRows(rows: readonly ListRow[]): Search {
  // a search text has no line break
  const key = ({ text, detail = '' }: ListRow) => `${folded(text)}\n${folded(detail)}`;
  return searchIn([{ entries: rows.map((row) => ({ row, key: key(row) })) }]);
}

export function searchItems(items: readonly SelectItem[]): Search {
  return searchIn([{ entries: items.map(found) }]);
}

/**
 * A group shows when its own search text matches, with those of its entries that match too; so the
 * name of a floor alone shows no rooms.
 */
export function searchGroups(groups: readonly SelectGroup[]): Search {
  return searchIn(
    groups.map(({ id, text, beschsuche, besch }) => ({
      head: { row: { id, text, header: true }, key: folded(beschsuche) },
      entries: sortItems(besch.map(found), 'key', true),
    })),
  );
}
