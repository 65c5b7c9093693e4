import type { Entries } from '../../../platform/sqlite/records';
import type { KindInObject } from '../../elements/deletions';
import { PLACES } from '../../elements/kinds';
import { grouped } from '../../lists/lists';
import { asSent, codesOf, type Match, SOUGHT } from '../../transfer/before/known-again';
import type { UnclearRecord } from '../../transfer/before/unclear-answers.service';
import type { Entry, PlacesReply } from '../collection/object-info-rows';

/** How places are found among those of the server. */
interface Look {
  readonly kind: KindInObject;
  /** The columns that say what a place lies in, each with the kind of it where that can be unclear too. */
  readonly within: Readonly<Record<string, KindInObject | null>>;
  /** Only floors, or only rooms. */
  readonly floors?: boolean;
}

/** Each after those that it lies in. The server may know the building of a room by its floor. */
const LOOKS: readonly Look[] = [
  { kind: 'gebaeude', within: { objekt_id: null } },
  { kind: 'raeume', within: { objekt_id: null, gebaeude: 'gebaeude' }, floors: true },
  { kind: 'raeume', within: { objekt_id: null, geschoss: 'raeume' }, floors: false },
  { kind: 'anlagen', within: { objekt_id: null, raum_id: 'raeume' } },
  { kind: 'teile', within: { anlage_id: 'anlagen' } },
];

/** The server ids of what is on this device, by kind. */
type Known = Readonly<Record<KindInObject, ReadonlySet<number>>>;

/**
 * Finds the places among what the server has of their objects. Those `alone` are, and were, where nobody
 * else can have worked: what this device doesn't know there can only be what it sent itself.
 */
export function findPlaces(
  records: readonly UnclearRecord[],
  reply: PlacesReply,
  known: Known,
  alone: ReadonlySet<UnclearRecord>,
): Map<UnclearRecord, Match> {
  const answers = new Map<UnclearRecord, Match>();
  /** What they lie in may just have been found. */
  const found = new Map<string, number>();
  for (const { kind, within, floors } of LOOKS) {
    const isMeant = ({ geschoss }: Entries) => floors === undefined || floors === !Number(geschoss);
    const all = (reply[PLACES[kind].downloadList] ?? []).filter(isMeant);
    const codes = new Set(all.map(({ barcode }) => String(barcode ?? '')));
    const fresh = new Set(all.filter(({ id }) => !known[kind].has(Number(id))));
    const [nameColumn] = SOUGHT[kind];
    const key = (place: Entries, name: unknown) =>
      JSON.stringify([
        `${name}`,
        ...Object.entries(within).map(
          ([column, of]) => found.get(`${of} ${place[column]}`) ?? Number(place[column]),
        ),
      ]);
    const alike = grouped(fresh, (entry) => [key(entry, entry[nameColumn])]);
    const coded = new Map(Array.from(fresh, (entry) => [String(entry['barcode'] ?? ''), entry]));
    const sought = records.filter((each) => each.kind === kind && isMeant(each.row));
    // where it lay when it went up, and where it lies now: its floor can have got another id since
    const keys = (record: UnclearRecord) =>
      new Set(
        asSent(record).flatMap((sent) =>
          [{ ...record.row, ...sent }, record.row].map((place) => key(place, sent[nameColumn])),
        ),
      );
    const rivals = grouped(sought, keys);

    for (const record of sought) {
      const own = codesOf(record);
      const isFree = (entry?: Entry) => !!entry && fresh.has(entry);
      const namesakes = (each: string) => (alike.get(each) ?? []).filter(isFree);
      const same = [...keys(record)].flatMap((each) => {
        const entries = namesakes(each);
        // which of them is which doesn't matter, as long as nobody else can have made one
        const open = rivals.get(each)!.filter((rival) => !answers.has(rival));
        return alone.has(record) || entries.length <= open.length ? entries : [];
      });
      const entry =
        own.map((code) => coded.get(code)).find(isFree) ??
        same.find(({ barcode }) => !barcode || !own.length);
      if (entry) {
        fresh.delete(entry);
        const online_id = Number(entry['id']);
        found.set(`${kind} ${record.id}`, online_id);
        answers.set(record, { is: alone.has(record) ? 'here' : 'alike', online_id });
      } else if (
        all.length &&
        own.length &&
        !own.some((code) => codes.has(code)) &&
        // it can have got another label there
        ![...keys(record)].some((each) => namesakes(each).length)
      )
        answers.set(record, { is: 'none' });
    }
  }
  return answers;
}
