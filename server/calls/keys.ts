import { KEY_STATUS } from '../portfolio/keys.ts';
import type { Store } from '../store.ts';
import { BadRequest, type CallRequest } from './call.ts';
import { withoutEmpty } from './checks.ts';

export type KeyKind = 'schluessel' | 'bund';

export interface Key {
  readonly id: number;
  readonly objekt_id: number;
  readonly bezeichnung: string;
  readonly blocked: number;
  readonly reserved: string;
}

interface Pieces {
  readonly id: number;
  readonly status: number;
  readonly count: number;
  readonly holder: string;
}

const NAMES = [
  '',
  'hinterlegt',
  'ausgegeben',
  'defekt',
  'verloren',
  'vernichtet',
  'Teil eines Bundes',
  'gesperrt',
];

/** From where a key can come back: neither out of a bundle nor from the scrap. */
const GONE: readonly number[] = [KEY_STATUS.destroyed, KEY_STATUS.bundled];

/** What is deposited comes first. */
export const piecesOf = (store: Store, key_id: number) =>
  store.all<Pieces>(
    'SELECT id, status, count, holder FROM server_key_pieces WHERE key_id = ? ORDER BY status <> 1, id',
    key_id,
  );

export const depositOf = (store: Store, key_id: number) =>
  piecesOf(store, key_id).find(({ status }) => status === KEY_STATUS.deposited);

export const holderName = (store: Store, id: string) =>
  store.first<{ name: string }>('SELECT name FROM server_holders WHERE id = ?', id)?.name ?? '';

/** The keys or bundles that are in one of the asked states, wholly or in part. */
export function elementsOf(
  { store, params }: CallRequest,
  kind: KeyKind,
  where: string,
  ...values: unknown[]
) {
  const wanted = (params.get('bund_status') ?? '').split(',').map(Number);
  const keys = store.all<Key>(
    `SELECT * FROM server_keys WHERE kind = ? AND ${where} ORDER BY bezeichnung`,
    kind,
    ...values,
  );
  return keys.flatMap(({ id, bezeichnung, blocked, reserved }) => {
    const pieces = piecesOf(store, id);
    const states = blocked ? [KEY_STATUS.blocked] : pieces.map(({ status }) => status);
    const status = states.find((each) => wanted.includes(each));
    if (!status) return [];
    const info = {
      status: NAMES[status]!,
      stueckzahl: String(pieces.reduce((sum, { count }) => sum + count, 0)),
      max: String(depositOf(store, id)?.count ?? 0),
      ...(reserved && { aus_userto: reserved, aus_usertoname: holderName(store, reserved) }),
    };
    return { id: String(id), bezeichnung, info };
  });
}

/** Where the pieces are, with their state and number in the id. */
function sourcesOf({ store, params, note }: CallRequest, kind: KeyKind) {
  const key = store.first<Key>(
    'SELECT * FROM server_keys WHERE kind = ? AND id = ?',
    kind,
    Number(params.get('id')),
  );
  if (!key) throw new BadRequest('there is no such key');
  const sources = piecesOf(store, key.id).filter(({ status }) => !GONE.includes(status));
  note(`${sources.length} sources of ${kind} ${key.id}`);
  return sources.map(({ id, status, count, holder }) => {
    const uidname = holderName(store, holder);
    const name = `${NAMES[status]}${uidname && `: ${uidname}`} (${count})`;
    return { id: `${id}_${status}_${count}`, name, uid: holder, uidname };
  });
}

/** Whoever can give and have keys. The ids of outsiders are texts. */
export const people = (store: Store) => ({
  arUser: store.all(
    "SELECT id, concat_ws(', ', name, vorname) AS name FROM vrk_user ORDER BY name, vorname",
  ),
  arUserExtern: store.all(
    "SELECT substr(id, 3) AS id, name FROM server_holders WHERE id LIKE 'x%' ORDER BY name",
  ),
});

export const keys = {
  getScObjekte({ store }: CallRequest) {
    return {
      objekte: store.all(
        "SELECT id, kurzname FROM vrk_objekte WHERE module LIKE '%schluesselapp%' ORDER BY kurzname",
      ),
      statusliste: NAMES.map((name, id) => ({ id, name })).slice(1),
      ...people(store),
    };
  },

  getSchliessungen({ store, params }: CallRequest) {
    return store.all(
      'SELECT CAST(id AS TEXT) AS id, text, besch FROM server_closures WHERE objekt_id = ? ORDER BY text',
      Number(params.get('objekt_id')),
    );
  },

  /** Keys and bundles, whichever of them is looked for. An empty list is left out. */
  getSchluessel(request: CallRequest) {
    const { params, note } = request;
    const find = (kind: KeyKind) =>
      elementsOf(
        request,
        kind,
        'objekt_id = ? AND ? IN (0, closure_id) AND instr(lower(bezeichnung), lower(?))',
        Number(params.get('objekt')),
        Number(params.get('schliessung')),
        params.get('bezeichnung') ?? '',
      );
    const found = { schluessel: find('schluessel'), bund: find('bund') };
    note(`${found.schluessel.length} keys, ${found.bund.length} bundles`);
    return withoutEmpty(found);
  },

  /** A code that is known has a list, which is empty where there is nothing to do with the key. */
  searchSchluessel(request: CallRequest) {
    const { store, params } = request;
    const kind = params.get('table') === 'bund' ? 'bund' : 'schluessel';
    const key = store.first<Key>(
      'SELECT * FROM server_keys WHERE kind = ? AND barcode = ?',
      kind,
      params.get('barcode'),
    );
    if (!key) return {};
    return { [kind]: elementsOf(request, kind, 'id = ?', key.id), objekt: String(key.objekt_id) };
  },

  getRueckgabeQuelleZumSchluessel: (request: CallRequest) => sourcesOf(request, 'schluessel'),
  getRueckgabeQuelleZumBund: (request: CallRequest) => sourcesOf(request, 'bund'),
};
