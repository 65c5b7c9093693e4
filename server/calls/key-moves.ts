import { KEY_STATUS } from '../portfolio/keys.ts';
import type { Store } from '../store.ts';
import { BadRequest, type CallRequest, RawReply, refusal } from './call.ts';
import { type Key, type KeyKind, depositOf, holderName, people, piecesOf } from './keys.ts';
import { signatureOf } from './signatures.ts';

type Form = Readonly<Record<string, unknown>>;

/** Into which states a key can come back, by the one it was in. */
const COMES_BACK_AS: Readonly<Record<number, readonly number[]>> = {
  1: [3, 4, 5, 7],
  2: [1, 3, 4, 5, 7],
};

const TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/;
const DAY_OR_NONE = /^$|^\d{4}-\d\d-\d\d/;

/** What both forms say in the same way, under names that begin with what is done. */
function read({ store, data }: CallRequest, what: 'ausgabe' | 'rueckgabe') {
  const [form, names] = [data['form_data'], data['form_data2']] as [Form?, Form?];
  if (!form || !names) throw new BadRequest('the form is missing');
  const prefix = what === 'ausgabe' ? '' : 'rueckgabe_';
  for (const kind of ['schluesseln', 'bund'])
    if (Number(form[kind]) !== Number(names[`${prefix}${kind}_val`]))
      throw new BadRequest('the form names two keys');

  const field = (name: string) => String(form[`${what}_${name}`] ?? '');
  const kind: KeyKind = Number(form['schluesseln']) ? 'schluessel' : 'bund';
  const id = Number(form['schluesseln']) || Number(form['bund']);
  const count = Number(field('anzahl'));
  if (id !== Number(field('id'))) throw new BadRequest('the form names two keys');
  if (!Number.isInteger(count) || count < 1) throw new BadRequest('the form names no number');
  const key = store.first<Key>('SELECT * FROM server_keys WHERE kind = ? AND id = ?', kind, id);
  if (!key) throw new BadRequest('there is no such key');
  signatureOf(form['us1']);
  signatureOf(form['us2']);
  return { form, field, kind, key, count };
}

function known(store: Store, holder: string): string {
  if (!holderName(store, holder)) throw new BadRequest('there is no such person');
  return holder;
}

/** Puts some of the pieces elsewhere. Keys keep their place in the deposit when it is empty. */
function move(
  store: Store,
  { key, kind }: { key: Key; kind: KeyKind },
  from: number,
  count: number,
  status: number,
  holder: string,
): void {
  store.run('UPDATE server_key_pieces SET count = count - ? WHERE id = ?', count, from);
  const added = store.run(
    'UPDATE server_key_pieces SET count = count + ? WHERE key_id = ? AND status = ? AND holder = ?',
    ...[count, key.id, status, holder],
  );
  if (!added)
    store.run(
      'INSERT INTO server_key_pieces (key_id, status, count, holder) VALUES (?, ?, ?, ?)',
      ...[key.id, status, count, holder],
    );
  store.run(
    'DELETE FROM server_key_pieces WHERE key_id = ? AND count = 0 AND (status <> 1 OR ?)',
    key.id,
    kind === 'bund',
  );
}

/** Nothing but the status tells that it worked. */
function done({ store, account, note }: CallRequest, call: string, form: Form, key: Key) {
  store.run(
    'INSERT INTO server_key_moves (call, form, user_id) VALUES (?, ?, ?)',
    call,
    form,
    account.id,
  );
  note(key.bezeichnung);
  return new RawReply('', 'text/html; charset=utf-8');
}

export const keyMoves = {
  /** What comes twice is issued twice, as long as there is enough of it. */
  saveAusgabe(request: CallRequest) {
    const { store } = request;
    const { form, field, kind, key, count } = read(request, 'ausgabe');
    known(store, `i_${field('von')}`);
    const holder = known(store, field('an'));
    if (!TIME.test(field('terminausgabe')) || !DAY_OR_NONE.test(field('terminrueckgabe')))
      throw new BadRequest('the form names no time');

    const deposit = depositOf(store, key.id);
    if (key.blocked) return refusal(`${key.bezeichnung} ist gesperrt.`);
    if (key.reserved && key.reserved !== holder)
      return refusal(`Der Schlüssel ist für ${holderName(store, key.reserved)} vorgemerkt.`);
    if (!deposit || deposit.count < count)
      return refusal(`Davon sind nur noch ${deposit?.count ?? 0} Stück hinterlegt.`);
    move(store, { key, kind }, deposit.id, count, KEY_STATUS.issued, holder);
    return done(request, 'saveAusgabe', form, key);
  },

  saveRueckgabe(request: CallRequest) {
    const { store } = request;
    const { form, field, kind, key, count } = read(request, 'rueckgabe');
    known(store, `i_${field('an')}`);
    if (!TIME.test(field('terminrueckgabe'))) throw new BadRequest('the form names no time');

    const [from] = field('quelle').split('_').map(Number);
    const source = piecesOf(store, key.id).find(({ id }) => id === from);
    if (!source || source.count < count)
      return refusal('Von dort ist inzwischen etwas zurückgekommen.');
    if (source.status !== KEY_STATUS.deposited) known(store, field('von'));
    const status = Number(field('neuerstatus'));
    if (!(COMES_BACK_AS[source.status] ?? [1]).includes(status))
      throw new BadRequest('it can’t come back like that');
    const holder = status === KEY_STATUS.deposited ? '' : source.holder;
    move(store, { key, kind }, source.id, count, status, holder);
    return done(request, 'saveRueckgabe', form, key);
  },

  addNutzer({ store, data, note }: CallRequest) {
    const form = (data['formdata'] ?? {}) as Form;
    const values = ['nutzername', 'name', 'vorname', 'email'].map((name) =>
      String(form[name] ?? ''),
    );
    if (!values.every(Boolean)) throw new BadRequest('all fields are needed');
    const taken = 'SELECT id FROM server_outsiders WHERE lower(nutzername) = lower(?)';
    if (store.first(taken, values[0]))
      return refusal(`Den Benutzernamen „${values[0]}“ gibt es schon.`);
    store.run(
      'INSERT INTO server_outsiders (nutzername, name, vorname, email) VALUES (?, ?, ?, ?)',
      ...values,
    );
    const { id } = store.first<{ id: number }>(taken, values[0])!;
    note(`holder ${id}`);
    return { ...people(store), nutzerid: String(id) };
  },
};
