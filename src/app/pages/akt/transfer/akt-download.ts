/*
 * Describes the download of activities: the filter fields, the search on the server and the
 * fetching of what was chosen. A search sends the filter, then makes rows of list 0 from single
 * activities and rows of list 1 from the dates of tours. Object names aren't in the reply; they
 * are joined in from the locations in the local database. The `parts` given to a tour here are
 * what `fetchActivities` later tells tours by and asks the server for.
 */
import { computed, inject, resource, signal } from '@angular/core';

import { dateText } from '../../../components/datum/date-text';
import { type Db, DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { getTime } from '../../../services/formats/dates';
import { plainText } from '../../../services/formats/text';
import { Server } from '../../../services/server/call';
import { SharedService } from '../../../services/state/shared.service';
import type { DownloadKind, Found } from '../../../services/transfer/download/download-search';
import type { EntryRow } from '../../list/rows/rows';
import { AktInfo } from '../akt-info.service';
import { aktTyp } from '../akt-items';
import { fetchActivities } from './akt-delivery';

/** In the order in which the server wants them; 0 and an empty text are anything. */
type AktFilter = {
  readonly sortid: number;
  readonly objekt_id: number;
  readonly techname: string;
  readonly elementname: string;
};

interface FoundAkt extends Found, EntryRow {
  readonly id: number;
  selected: boolean;
  /**
   * Shown together with `elemente` for a tour; a single activity is asked about by its id instead.
   */
  readonly beschreibung: string;
  readonly elemente: string;
}

interface Reply {
  readonly akt?: readonly Entry[] | null;
  readonly aktrma?: readonly Entry[] | null;
  readonly aktrmad?: readonly Part[] | null;
}

/** An activity of a tour. */
interface Part {
  readonly id: number | string;
  readonly ref: unknown;
  /**
   * Has to be the same text as the `datum` of the tour's entry, since the two are compared without
   * parsing.
   */
  readonly datumref: unknown;
  /** Its location. */
  readonly sort_id?: number | string | null;
}

interface Entry {
  readonly id: number | string;
  readonly name: string | null;
  readonly datum: string;
  readonly enddatum: string;
  /** Its location; the parts of a tour have their own. */
  readonly sort_id?: number | string | null;
  readonly typ?: string;
  readonly ih?: number | string;
  readonly standort?: string | null;
  readonly besch?: string | null;
  readonly elemente?: string | null;
}

/** The search for activities on the server. Call it where the page is made. */
export function aktDownload(): DownloadKind<FoundAkt, AktFilter> {
  const db = inject(DbService);
  const info = inject(AktInfo);
  const server = inject(Server);
  const { objekte } = inject(SharedService);
  const places = qb.selectFrom('vrk_standorte').select(['sort_id', 'sort_name']);
  // Until the rows have been read, the empty default leaves this field without places to choose
  // from.
  const zielorte = resource({
    loader: async () => (await db.query(places.orderBy('sort_name'))).rows,
    defaultValue: [],
  });
  const all = { none: 'GENERAL.GENERAL.all' } as const;
  return {
    titel: 'ACTIVITIES.download',
    empty: 'ACTIVITIES.nonefound',
    lists: ['ACTIVITIES.one-time', 'ACTIVITIES.periodical'],
    asksFirst: true,
    filter: signal({ sortid: 0, objekt_id: 0, techname: '', elementname: '' }),
    fields: [
      {
        ...all,
        name: 'sortid',
        label: 'ACTIVITIES.destination',
        hint: 'ACTIVITIES.destinations',
        items: computed(() =>
          zielorte
            .value()
            .map(({ sort_id, sort_name }) => ({ id: sort_id, name: sort_name ?? '' })),
        ),
      },
      {
        ...all,
        name: 'objekt_id',
        label: 'GENERAL.FM.object',
        hint: 'GENERAL.FM.objects',
        items: computed(() => objekte().map(({ id, kurzname }) => ({ id, name: kurzname }))),
      },
      {
        name: 'techname',
        label: 'GENERAL.GENERAL.category',
        hint: 'GENERAL.GENERAL.category',
        text: 'cat',
      },
      {
        name: 'elementname',
        label: 'GENERAL.GENERAL.elementname',
        hint: 'GENERAL.GENERAL.elementname',
        text: true,
      },
    ],
    async find(filter) {
      const lists = ['akt', 'aktrma', 'aktrmad'] as const;
      // Each of the three lists may be missing from the reply and then counts as empty.
      const reply = await server.call<Reply>('loadAKT', filter, { mayLack: [...lists] });
      // Read anew for each search, so locations that were downloaded in between are known.
      const objects = await objectsOfLocations(db);
      return [
        ...(reply.akt ?? []).map((each) => found(each, 0, objects)),
        ...(reply.aktrma ?? []).map((each) => found(each, 1, objects, reply)),
      ];
    },
    lock: 'akt',
    fetch: (_, chosen) => fetchActivities(server, chosen),
    info: ({ id, list, beschreibung, elemente }) =>
      list ? info.showAlertAkt({ beschreibung, elemente }, 'rma') : info.getAktInfo(id),
  };
}

/** Names by the ids of the locations. */
async function objectsOfLocations(db: Db): Promise<ReadonlyMap<number, string | null>> {
  const { rows } = await db.query(
    qb.selectFrom('vrk_standorte').select(['sort_id', 'objekt_name']),
  );
  return new Map(rows.map(({ sort_id, objekt_name }) => [sort_id, objekt_name]));
}

/**
 * Makes the row of an entry. The reply is passed for tours alone; without it `dated` is empty and
 * the entry's own location counts.
 */
function found(
  entry: Entry,
  list: 0 | 1,
  objects: ReadonlyMap<number, string | null>,
  { aktrmad }: Reply = {},
): FoundAkt {
  const { id, name, datum, enddatum, typ, ih, standort } = entry;
  // A tour can come with several dates under one id, so id and date both have to match. A part
  // with the ref '42' fits a tour with the id 42, as ids are compared as text, but goes only to
  // the date it names.
  const dated = (aktrmad ?? []).filter(
    ({ ref, datumref }) => String(ref) === String(id) && datumref === datum,
  );
  const places = list ? dated : [entry];
  // Parts in the same object name it once. A location that isn't on this device gives undefined,
  // one without an object null; both are filtered out below, so the text can be empty.
  const objekte = new Set(places.map(({ sort_id }) => objects.get(Number(sort_id))));
  // For a single activity `list && …` is 0, and spreading 0 adds no `parts`. That matters, as
  // `fetchActivities` takes a row even with empty `parts` for a tour.
  return {
    id: Number(id),
    online_id: Number(id),
    list,
    selected: false,
    title: name ?? '',
    lines: [
      { label: 'GENERAL.FM.object', text: [...objekte].filter(Boolean).join(', ') },
      { label: 'ACTIVITIES.type', text: typ ? aktTyp(typ) : null },
      { label: 'ACTIVITIES.location', text: Number(ih) === 1 ? plainText(standort) : null },
      { label: 'ACTIVITIES.date', text: dateText(datum) },
      { label: 'ACTIVITIES.period', text: getTime(datum, enddatum).trim() },
    ],
    ...(list && { parts: dated.map((each) => Number(each.id)) }),
    beschreibung: entry.besch ?? '',
    elemente: entry.elemente ?? '',
  };
}
