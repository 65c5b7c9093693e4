/** What a group and the rows below it have in common. */
interface Entry {
  readonly id: number;
  readonly name: string;
}

export interface TreeGroup extends Entry {
  /** Stands beside the name. */
  readonly count?: number;
}

export interface TreeRow extends Entry {
  /** Id of its group. */
  readonly parent: number;
}

/** Search and filters; without a function everything passes. */
export interface TreeFilter<Group, Row> {
  readonly group?: (group: Group) => boolean;
  readonly row?: (row: Row) => boolean;
}

export function isRow<Group extends TreeGroup, Row extends TreeRow>(
  line: Group | Row,
): line is Row {
  return 'parent' in line;
}

/** The rows by the id of their group, in their order. */
export function byGroup<Row extends TreeRow>(rows: readonly Row[]): ReadonlyMap<number, Row[]> {
  const groups = new Map<number, Row[]>();
  for (const row of rows) {
    const group = groups.get(row.parent);
    if (group) group.push(row);
    else groups.set(row.parent, [row]);
  }
  return groups;
}

/** What the list draws: the groups that pass, each open one with its rows that pass. */
export function linesOf<Group extends TreeGroup, Row extends TreeRow>(
  groups: readonly Group[],
  rows: ReadonlyMap<number, readonly Row[]>,
  open: ReadonlySet<number>,
  filter: TreeFilter<Group, Row> = {},
): (Group | Row)[] {
  const lines: (Group | Row)[] = [];
  for (const group of groups) {
    if (filter.group && !filter.group(group)) continue;
    lines.push(group);
    if (!open.has(group.id)) continue;
    for (const row of rows.get(group.id) ?? []) if (!filter.row || filter.row(row)) lines.push(row);
  }
  return lines;
}
