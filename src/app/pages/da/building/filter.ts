import { folded } from '../../../services/lists/lists';
import type { TreeFilter, TreeGroup, TreeRow } from './tree-lines';

/** What narrows a list without reading it anew; 0 stands for all. */
export interface Filter {
  readonly etage_id: number;
  readonly tech_id: number;
  /** Parts of the names of groups and of the rows in them. */
  readonly group: string;
  readonly row: string;
}

export const NO_FILTER: Filter = { etage_id: 0, tech_id: 0, group: '', row: '' };

/** Floor and category concern the entries alone that can have one. */
interface Filtered {
  readonly name: string;
  readonly etage_id?: number | null;
  readonly tech_id?: number;
}

/** Nothing while the list shows everything. */
export function treeFilter(
  filter: Filter,
): TreeFilter<TreeGroup & Filtered, TreeRow & Filtered> | undefined {
  const { etage_id, tech_id } = filter;
  if (!etage_id && !tech_id && !filter.group && !filter.row) return undefined;
  const passes = (text: string) => {
    const wanted = folded(text.trim());
    return (entry: Filtered) =>
      (!etage_id || entry.etage_id === undefined || entry.etage_id === etage_id) &&
      (!tech_id || entry.tech_id === undefined || entry.tech_id === tech_id) &&
      folded(entry.name).includes(wanted);
  };
  return { group: passes(filter.group), row: passes(filter.row) };
}
