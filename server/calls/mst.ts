import { png } from '../portfolio/documents.ts';
import type { Store } from '../store.ts';
import { BadRequest, type Call, type CallRequest, idList, RawReply, statusOnly } from './call.ts';
import { rowsOf } from './lists.ts';
import { FREE, freeOf } from './locks.ts';
import { KINDS, type Kind } from './mst-kinds.ts';

/** Where a fault names the element that it was reported on. */
const ELEMENTS: Readonly<Record<string, string>> = {
  Bauteil: 'teil_id',
  Anlage: 'anlage_id',
  Raum: 'raum_id',
  Gebaeude: 'geb_id',
  // one in a room or on an installation isn't reported on the object
  Objekt: 'iif(teil_id + anlage_id + raum_id + geb_id, 0, objekt_id)',
};

function kindOf(params: URLSearchParams): Kind {
  const kind = KINDS[params.get('typ') ?? ''];
  if (!kind) throw new BadRequest('there is no such kind of record');
  return kind;
}

/** The newest first. */
const sentPhotos = (store: Store, { photos }: Kind, id: unknown) =>
  store.all<{ name: string; content: Uint8Array }>(
    'SELECT name, content FROM server_photos WHERE kette GLOB ? ORDER BY id DESC',
    `*${photos}_${Number(id)}_*`,
  );

/** Records with their photos and the values of their fields. */
export const recordsOf = (store: Store, kind: Kind, ids: readonly number[]) => ({
  data: rowsOf(store, kind.records, 'id', ids).map((row) => {
    const sent = sentPhotos(store, kind, row['online_id']).map(({ name }) => name);
    const photos = [...new Set([...drawn(row), ...sent])];
    return { ...row, bilder: photos.length, bilderliste: JSON.stringify(photos) };
  }),
  spez: rowsOf(store, kind.values, 'target_id', ids),
});

/** Open records whose deadline passed at most so many days ago, and those that have none. */
const search =
  (typ: string): Call =>
  ({ store, account, params, note }) => {
    const { found, deadline, person = '0', done } = KINDS[typ]!;
    const number = (name: string) => Number(params.get(name));
    const rows = store.all(
      `${found.select} WHERE status <> ${done} AND ${FREE}
        AND (${deadline} LIKE '0000%' OR ${deadline} >= date('now', 'localtime', ?))
        AND ? IN (0, ${person}) AND ? IN (0, objekt_id)
        ORDER BY ${deadline}, id`,
      typ,
      account.id,
      `-${number('days')} days`,
      number('userid'),
      number('oid'),
    );
    note(`${rows.length} ${typ}`);
    return { [typ]: rows };
  };

export const mst = {
  loadSto: search('sto'),
  loadMgl: search('mgl'),
  loadTicket: search('ticket'),

  /** What was ticked in the two lists of a search. */
  downloadMst(request: CallRequest) {
    const { params, data, note } = request;
    const kind = kindOf(params);
    const typ = params.get('typ')!;
    const ids = freeOf(request, typ, [...idList(data['data1']), ...idList(data['data2'])]);
    note(`${typ} ${ids.join(', ')}`);
    return recordsOf(request.store, kind, ids);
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
      `SELECT nr, beschreibung FROM vrk_stoerung WHERE status <> ${KINDS['sto']!.done} AND ${column} = ? ORDER BY nr`,
      Number(params.get('id')),
    );
    return { mst: mst.length ? mst : null };
  },
};

/** The names of the photos that a record of the portfolio came with. */
function drawn({ bilderliste }: Readonly<Record<string, unknown>>): string[] {
  return JSON.parse(String(bilderliste || '[]')) as string[];
}
