import { type Offer, offered, type OfferedActivity } from '../activities/offered';
import { times } from '../activities/times';

/** What the server has to do at a location, or at several. */
export interface Offers {
  readonly akt: readonly NearbyActivity[];
  readonly rma: readonly NearbyTour[];
}

export interface NearbyActivity extends Offer {
  /** The location that it was reported for. */
  readonly ref: number;
  /** What it is about, as `akt_reftyp` says it; empty for a tour. */
  readonly typ: string;
}

/** A periodical activity on one of its dates. */
interface NearbyTour extends NearbyActivity {
  readonly datumsql: string;
  /** Ids of its activities. */
  readonly detail: readonly number[];
}

type Id = number | string;

/** The reply of `checkAKTstandort`. */
export interface OffersReply {
  readonly akt?: readonly (OfferedActivity & { readonly typ: string })[] | null;
  readonly aktrma?:
    | readonly {
        readonly id: Id;
        readonly name: string;
        readonly besch: string;
        readonly datum: string;
        readonly rma_startdatum: string;
        readonly rma_enddatum: string;
        readonly elemente: string;
      }[]
    | null;
  readonly aktrmad?:
    readonly { readonly ref: Id; readonly datumref: string; readonly id: Id }[] | null;
}

export function offersOf(ref: number, reply: OffersReply): Offers {
  const akt = (reply.akt ?? []).map((row) => ({ ref, typ: row.typ, ...offered(row) }));
  const rma = (reply.aktrma ?? []).map((row) => ({
    ref,
    id: Number(row.id),
    name: row.name,
    typ: '',
    datumsql: row.datum,
    ...times(row.rma_startdatum, row.rma_enddatum, row.datum),
    info: { beschreibung: row.besch, elemente: row.elemente },
    detail: (reply.aktrmad ?? [])
      .filter((each) => Number(each.ref) === Number(row.id) && each.datumref === row.datum)
      .map(({ id }) => Number(id)),
  }));
  return { akt, rma };
}

/** Without the activities, and without the tours of which none is left. */
export function withoutActivities({ akt, rma }: Offers, ids: ReadonlySet<number>): Offers {
  const tours = rma.map((tour) => ({ ...tour, detail: tour.detail.filter((id) => !ids.has(id)) }));
  return {
    akt: akt.filter(({ id }) => !ids.has(id)),
    rma: tours.filter(({ detail }, i) => detail.length || !rma[i].detail.length),
  };
}

/** What is due at several of the locations stands at the first; what the device has is no offer. */
export function mergedOffers(locations: Iterable<Offers>, onDevice: ReadonlySet<number>): Offers {
  const akt = new Map<number, NearbyActivity>();
  const rma = new Map<string, NearbyTour>();
  for (const offers of locations) {
    for (const each of offers.akt)
      if (!akt.has(each.id) && !onDevice.has(each.id)) akt.set(each.id, each);
    for (const each of offers.rma) {
      const key = `${each.id} ${each.datumsql}`;
      const taken = each.detail.length && each.detail.every((id) => onDevice.has(id));
      if (!rma.has(key) && !taken) rma.set(key, each);
    }
  }
  return { akt: [...akt.values()], rma: [...rma.values()] };
}
