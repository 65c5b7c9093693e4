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

/** What is in a building or room that the device doesn't know stands nowhere. */
export function summaryOf(
  items: readonly SummaryItem[],
  gebaeude: readonly Named[],
  raeume: readonly (Named & { readonly gebaeude: number | null })[],
): Summary {
  const inRooms = byKey(
    items.filter(({ gebaeude_id, raum_id }) => gebaeude_id && raum_id),
    ({ raum_id }) => raum_id,
  );
  const inBuildings = byKey(
    items.filter(({ gebaeude_id, raum_id }) => gebaeude_id && !raum_id),
    ({ gebaeude_id }) => gebaeude_id,
  );
  const rooms = raeume
    .filter(({ id }) => inRooms.has(id))
    .map((room) => ({ ...room, ...counted(inRooms.get(room.id)!) }));
  const buildings = gebaeude.map((building): SummaryBuilding => {
    const own = counted(inBuildings.get(building.id) ?? []);
    const raeume = rooms.filter((room) => room.gebaeude === building.id);
    const sum = (of: 'ok' | 'nok') => raeume.reduce((all, room) => all + room[of], own[of]);
    return { ...building, ...own, ok: sum('ok'), nok: sum('nok'), raeume: byName(raeume) };
  });
  return {
    items: byName(items.filter(({ gebaeude_id }) => !gebaeude_id)),
    gebaeude: byName(buildings),
  };
}

function counted(items: readonly SummaryItem[]): FoundCounts & Pick<SummaryRoom, 'items'> {
  const ok = items.filter(({ vorhanden }) => vorhanden).length;
  return { ok, nok: items.length - ok, items: byName(items) };
}

const byName = <T extends Named>(list: readonly T[]) => sortItems([...list], 'bezeichnung', true);
