import type {
  Summary,
  SummaryBuilding,
  SummaryItem,
  SummaryRoom,
} from '../../services/inventories/summary';

export type SummaryRow =
  | { readonly kind: 'item'; readonly item: SummaryItem; readonly key: string }
  | { readonly kind: 'gebaeude'; readonly place: SummaryBuilding; readonly key: string }
  | {
      readonly kind: 'raum';
      readonly place: SummaryRoom;
      readonly key: string;
      /** Its items are shown. */
      readonly open: boolean;
      /** They always are while one building is looked at. */
      readonly folds: boolean;
    };

interface Shown {
  /** Only this one. */
  readonly building?: SummaryBuilding;
  /** Only this room of it; 0 for all. */
  readonly raum_id: number;
  /** The rooms that are unfolded. */
  readonly shown: ReadonlySet<number>;
}

/** The summary as one list: buildings with their items, then their rooms with theirs. */
export function summaryRows(
  { items, gebaeude }: Summary,
  { building, raum_id, shown }: Shown,
): SummaryRow[] {
  const itemRow = (item: SummaryItem) => ({ kind: 'item', item, key: `i${item.id}` }) as const;
  const roomRows = (place: SummaryRoom): SummaryRow[] => {
    const open = !!building || shown.has(place.id);
    const row = { kind: 'raum', place, key: `r${place.id}`, open, folds: !building } as const;
    return [row, ...(open ? place.items.map(itemRow) : [])];
  };
  const buildings = building ? [building] : gebaeude;
  return [
    ...items.map(itemRow),
    ...buildings.flatMap((place): SummaryRow[] => [
      { kind: 'gebaeude', place, key: `g${place.id}` },
      ...place.items.map(itemRow),
      ...place.raeume.filter(({ id }) => !raum_id || id === raum_id).flatMap(roomRows),
    ]),
  ];
}
