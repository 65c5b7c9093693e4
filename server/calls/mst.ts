import { png } from '../portfolio/documents.ts';
import type { Store } from '../store.ts';
import { BadRequest, type CallRequest, idList, RawReply, statusOnly } from './call.ts';
import { type List, list, rowsOf } from './lists.ts';

/** Records that a device takes out one by one, locked under the same name. */
interface Kind {
  readonly records: List;
  readonly values: List;
  /** How devices call their photos, at the end. */
  readonly photos: string;
}

const KINDS: Readonly<Record<string, Kind>> = {
  sto: {
    records: list(
      'vrk_stoerung',
      [
        'nr',
        'anlage_id',
        'teil_id',
        'raum_id',
        'objekt_id',
        'bearbeiter',
        'beschreibung',
        'datum',
        'cdate',
        'st_massnahme',
        'st_melder',
        'st_auftraggeber',
        'st_erfasser',
        'st_prioritaet',
        'st_mangel',
        'st_anmerkung',
        'status',
        'create_time',
        'create_user',
        'edit_time',
        'edit_user',
        'kat',
        'katmain',
        'adress_id',
        'st_melder2',
        'st_melder2_id',
        'ref_id',
        'bilderliste',
      ],
      { online_id: 'id', gebaeude_id: 'geb_id' },
    ),
    values: list('vrk_stoerungen_spez', ['spez_id', 'value'], { stoerung_id: 'target_id' }),
    photos: 'stobilder',
  },
};

const FOUND = list(
  'vrk_stoerung',
  [
    'id',
    'nr',
    'beschreibung',
    'datum',
    'objekt_id',
    'anlage_id',
    'teil_id',
    'raum_id',
    'geb_id',
    'st_prioritaet',
    'status',
  ],
  { objekt: '(SELECT kurzname FROM vrk_objekte O WHERE O.id = objekt_id)' },
);

/** The status of a fault that nobody has to do anything about. */
const DONE = 2;

/** Where a fault names the element that it was reported on. */
const ELEMENTS: Readonly<Record<string, string>> = {
  Bauteil: 'teil_id',
  Anlage: 'anlage_id',
  Raum: 'raum_id',
  Gebaeude: 'geb_id',
  // one in a room or on an installation isn't reported on the object
  Objekt: 'iif(teil_id + anlage_id + raum_id + geb_id, 0, objekt_id)',
};

/** What somebody else has taken out comes back with its release. */
const FREE =
  'id NOT IN (SELECT record_id FROM server_locks WHERE kind = ? AND user_id <> ? AND record_id = id)';

function kindOf(params: URLSearchParams): Kind {
  const kind = KINDS[params.get('typ') ?? ''];
  if (!kind) throw new BadRequest('there is no such kind of record');
  return kind;
}

/** The newest first. */
const sentPhotos = (store: Store, { photos }: Kind, id: unknown) =>
  store.all<{ name: string; content: Uint8Array }>(
    'SELECT name, content FROM server_photos WHERE kette GLOB ? ORDER BY id DESC',
    `*${photos}_${id}_*`,
  );

export const mst = {
  /** Open faults whose deadline passed at most so many days ago. */
  loadSto({ store, account, params, note }: CallRequest) {
    const number = (name: string) => Number(params.get(name));
    const sto = store.all(
      `${FOUND.select} WHERE status <> ${DONE} AND ${FREE}
        AND datum >= date('now', 'localtime', ?) AND ? IN (0, bearbeiter) AND ? IN (0, objekt_id)
        ORDER BY datum, id`,
      'sto',
      account.id,
      `-${number('days')} days`,
      number('userid'),
      number('oid'),
    );
    note(`${sto.length} faults`);
    return { sto };
  },

  /** What was ticked in the two lists of a search. */
  downloadMst({ store, account, params, data, note }: CallRequest) {
    const kind = kindOf(params);
    const typ = params.get('typ');
    const free = store.all<{ id: number }>(
      `SELECT id FROM ${kind.records.table} WHERE ${FREE} AND id IN (SELECT value FROM json_each(?))`,
      typ,
      account.id,
      [...idList(data['data1']), ...idList(data['data2'])],
    );
    const ids = free.map(({ id }) => id);
    note(`${typ} ${ids.join(', ')}`);
    return {
      data: rowsOf(store, kind.records, 'id', ids).map((row) => {
        const sent = sentPhotos(store, kind, row['online_id']).map(({ name }) => name);
        const photos = [...new Set([...drawn(row), ...sent])];
        return { ...row, bilder: photos.length, bilderliste: JSON.stringify(photos) };
      }),
      spez: rowsOf(store, kind.values, 'target_id', ids),
    };
  },

  /** A photo that a device has sent, or one of the portfolio, drawn when it is asked for. */
  getImage: statusOnly(({ store, params, note }) => {
    const kind = kindOf(params);
    const [id, name] = [params.get('id'), params.get('bild') ?? ''];
    note(`${name} of ${params.get('typ')} ${id}`);
    const sent = sentPhotos(store, kind, id).find((photo) => photo.name === name);
    if (sent) return new RawReply(sent.content, 'image/jpeg');
    const [row] = rowsOf(store, kind.records, 'id', [Number(id)]);
    if (!row || !drawn(row).includes(name)) throw new BadRequest('there is no such photo');
    return new RawReply(png(), 'image/png');
  }),

  /** The open faults of an element. Without any there is no list. */
  checkMst({ store, params }: CallRequest) {
    const column = ELEMENTS[params.get('typ') ?? ''];
    if (!column) throw new BadRequest('there is no such kind of element');
    const mst = store.all(
      `SELECT nr, beschreibung FROM vrk_stoerung WHERE status <> ${DONE} AND ${column} = ? ORDER BY nr`,
      Number(params.get('id')),
    );
    return { mst: mst.length ? mst : null };
  },
};

/** The names of the photos that a record of the portfolio came with. */
function drawn({ bilderliste }: Readonly<Record<string, unknown>>): string[] {
  return JSON.parse(String(bilderliste || '[]')) as string[];
}
