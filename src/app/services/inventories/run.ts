import type { Row } from '../db/schema';
import type { Place } from '../places/place';

/** Where an item is. */
type ItemPlace = Pick<Row<'vrk_equipment'>, 'objekt_id' | 'gebaeude_id' | 'geschoss' | 'raum_id'>;

type Named = Pick<Row<'vrk_equipment'>, 'id' | 'barcode' | 'rfid' | 'bezeichnung' | 'bezeichnung2'>;

/** What is counted: an item that should be in the place. */
export interface CountedItem extends Named, ItemPlace {
  readonly online_id: number;
  readonly vorhanden: boolean;
}

/** An item as it is stored after its form was open. */
type Corrected = Named & ItemPlace;

/** One count: what should be there, and what was read. */
export interface Run {
  readonly items: readonly CountedItem[];
  /**
   * Read tags that none of the items has, in the order of reading, each with the number of items
   * elsewhere that carry it. Without one it was not looked up yet; with 0 the tag is free.
   */
  readonly others: ReadonlyMap<string, number | undefined>;
  /** The name of what was found last. */
  readonly lasteq: string;
  /** Something isn't stored. */
  readonly change: boolean;
}

export const NO_RUN: Run = { items: [], others: new Map(), lasteq: '', change: false };

/** The order in which they are shown. */
export function missingFirst(items: readonly CountedItem[]): CountedItem[] {
  return [
    ...items.filter(({ vorhanden }) => !vorhanden),
    ...items.filter((item) => item.vorhanden),
  ];
}

/** Takes tags that were read. What was read before changes nothing. */
export function heard(run: Run, tags: readonly string[]): Run {
  const first = new Map<string, number>();
  run.items.forEach(({ rfid }, i) => {
    if (rfid && !first.has(rfid)) first.set(rfid, i);
  });
  const found = new Set<number>();
  const strange = new Set<string>();
  for (const tag of tags) {
    const i = first.get(tag);
    if (i === undefined) {
      if (!run.others.has(tag)) strange.add(tag);
    } else if (!run.items[i].vorhanden) found.add(i);
  }
  if (!found.size && !strange.size) return run;
  const others = strange.size
    ? new Map([...run.others, ...[...strange].map((tag) => [tag, undefined] as const)])
    : run.others;
  if (!found.size) return { ...run, others };
  const last = run.items[[...found].at(-1)!];
  return {
    items: run.items.map((item, i) => (found.has(i) ? { ...item, vorhanden: true } : item)),
    others,
    lasteq: last.bezeichnung || last.barcode || '',
    change: true,
  };
}

/** The tags that nobody has looked up yet. */
export function unknownTags({ others }: Run): string[] {
  return [...others].filter(([, count]) => count === undefined).map(([tag]) => tag);
}

/** Takes the answer for the tags in `asked`: `carried` names each tag once for every item with it. */
export function lookedUp(run: Run, asked: readonly string[], carried: readonly string[]): Run {
  const others = new Map(run.others);
  for (const tag of asked) if (others.has(tag)) others.set(tag, 0);
  for (const tag of carried) if (others.has(tag)) others.set(tag, (others.get(tag) ?? 0) + 1);
  return { ...run, others };
}

/** Tags that no equipment has: an item without one can get them. */
export function freeTags({ others }: Run): string[] {
  return [...others].filter(([, count]) => count === 0).map(([tag]) => tag);
}

/** Tags of equipment that should be elsewhere. */
export function strayTags({ others }: Run): string[] {
  return [...others].filter(([, count]) => count).map(([tag]) => tag);
}

/** What the head of a count shows. */
export function runCounts(run: Run) {
  const found = run.items.filter(({ vorhanden }) => vorhanden).length;
  return {
    all: run.items.length,
    found,
    notfound: run.items.length - found,
    unassigned: freeTags(run).length,
    outliers: [...run.others.values()].reduce<number>((sum, count = 0) => sum + count, 0),
  };
}

/** The tags of what was found. What has none equals nothing. */
export function foundTags({ items }: Run): ReadonlySet<string | null> {
  return new Set(items.filter(({ rfid, vorhanden }) => rfid && vorhanden).map(({ rfid }) => rfid));
}

/** Where there is no reader. */
export function marked(run: Run, id: number, vorhanden: boolean): Run {
  const items = run.items.map((item) => (item.id === id ? { ...item, vorhanden } : item));
  return { ...run, items, change: true };
}

/** An item was opened in its form: it is as that says, and is found with the free tag that it got. */
export function corrected(run: Run, item: CountedItem, shown: Corrected): Run {
  const now = { ...item, ...shownOf(shown) };
  const tag = shown.rfid ?? '';
  const gets = tag !== item.rfid && run.others.get(tag) === 0;
  const items = run.items.map((each) =>
    each.id === item.id ? { ...now, rfid: gets ? tag : item.rfid } : each,
  );
  const next = { ...run, items };
  return gets ? heard(without(next, tag), [tag]) : next;
}

/** An outlier was opened in its form: if it is in the place now, it is counted there. */
export function takenIn(run: Run, outlier: CountedItem, shown: Corrected, place: Place): Run {
  const now = { ...outlier, ...shownOf(shown) };
  const tag = outlier.rfid ?? '';
  if (!isIn(now, place)) return run;
  return heard(without({ ...run, items: [...run.items, now] }, tag), [tag]);
}

/** 0 in a place means everything below. */
export function isIn(item: ItemPlace, { objekt_id, geb_id, etage_id, raum_id }: Place): boolean {
  return (
    item.objekt_id === objekt_id &&
    (!geb_id || item.gebaeude_id === geb_id) &&
    (!etage_id || item.geschoss === etage_id) &&
    (!raum_id || item.raum_id === raum_id)
  );
}

function without(run: Run, tag: string): Run {
  return { ...run, others: new Map([...run.others].filter(([each]) => each !== tag)) };
}

function shownOf({ id: _id, rfid: _rfid, ...rest }: Corrected): Omit<Corrected, 'id' | 'rfid'> {
  return rest;
}
