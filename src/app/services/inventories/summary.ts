import type { TrafficLight } from '../evaluation/counts/traffic-light';
import { sortItems } from '../lists/lists';
import { byKey } from '../places/groups';

export interface SummaryItem {
  readonly id: number;
  readonly bezeichnung: string | null;
  readonly barcode: string | null;
  readonly gebaeude_id: number;
  readonly raum_id: number;
  readonly vorhanden: boolean;
}

interface Named {
  readonly id: number;
  readonly bezeichnung: string | null;
}

/** How many of its items were found, and how many not. */
interface FoundCounts {
  readonly ok: number;
  readonly nok: number;
}

export interface SummaryRoom extends Named, FoundCounts {
  readonly items: readonly SummaryItem[];
}

/** A building counts what is in its rooms too. */
export interface SummaryBuilding extends SummaryRoom {
  readonly raeume: readonly SummaryRoom[];
}

export interface Summary {
  /** What is in no building. */
  readonly items: readonly SummaryItem[];
  readonly gebaeude: readonly SummaryBuilding[];
}

/** Red for nothing found, green for nothing missing. */
export function getColor({ ok, nok }: FoundCounts): TrafficLight {
  if (!ok) return 'rc';
  return nok ? 'yc' : 'gc';
}

export const foundText = ({ ok, nok }: FoundCounts) => `${ok}/${ok + nok}`;

/**
 * What is in a room that the device doesn't know counts as its building's own, and without the building
 * as the object's: a place is green only while nothing of it is missing.
 */
export function summaryOf(
  items: readonly SummaryItem[],
  gebaeude: readonly Named[],
  raeume: readonly (Named & { readonly gebaeude: number | null })[],
): Summary {
  const known = new Set(gebaeude.map(({ id }) => id));
  const inBuildings = byKey(items, (item) => (known.has(item.gebaeude_id) ? item.gebaeude_id : 0));
  const buildings = gebaeude.map((building): SummaryBuilding => {
    const inside = inBuildings.get(building.id) ?? [];
    const rooms = raeume.filter((room) => room.gebaeude === building.id);
    const ids = new Set(rooms.map(({ id }) => id));
    const inRooms = byKey(inside, ({ raum_id }) => (ids.has(raum_id) ? raum_id : 0));
    return {
      ...building,
      ...counted(inside),
      items: byName(inRooms.get(0) ?? []),
      raeume: byName(
        rooms
          .filter(({ id }) => inRooms.has(id))
          .map((room) => ({ ...room, ...counted(inRooms.get(room.id)!) })),
      ),
    };
  });
  return { items: byName(inBuildings.get(0) ?? []), gebaeude: byName(buildings) };
}

function counted(items: readonly SummaryItem[]): FoundCounts & Pick<SummaryRoom, 'items'> {
  const ok = items.filter(({ vorhanden }) => vorhanden).length;
  return { ok, nok: items.length - ok, items: byName(items) };
}

const byName = <T extends Named>(list: readonly T[]) => sortItems([...list], 'bezeichnung', true);
