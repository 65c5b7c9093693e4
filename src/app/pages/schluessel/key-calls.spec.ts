import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { FaultKind } from '../../../../server/faults';
import type { TrialServer } from '../../../../server/server';
import { signedIn } from '../../../testing/server';
import type { ServerError } from '../../services/server/call';
import { KeyCalls, type KeyFilter } from './key-calls.service';
import { newIssue, newReturn } from './key-move';
import { KeySearch } from './key-search';
import { AUSGABE, RUECKGABE } from './keys';

let server: TrialServer;
let calls: KeyCalls;
beforeEach(async () => {
  server = await signedIn();
  calls = TestBed.inject(KeyCalls);
});
afterEach(() => server.close());

const EVERYWHERE: KeyFilter = {
  istausgabe: AUSGABE,
  filter_objekt_id: 1,
  filter_schliessung_id: 0,
  filter_name: '',
  istschluessel: 1,
};
const start = { user: 1, datetime: '2026-03-01T10:00:00.000Z' };
const find = (filter: Partial<KeyFilter>) =>
  calls.getSchluessel({ ...EVERYWHERE, ...filter } as KeyFilter);

it('finds keys by what is done with them, by closure, name and code', async () => {
  const [sport] = await calls.getSchliessungen(1);
  expect(sport.name).toBe("Schließanlage 'Sport', Turnhalle und Geräteräume");
  const names = async (filter: Partial<KeyFilter>) =>
    (await find(filter)).map(({ bezeichnung }) => bezeichnung);
  expect(await names({ filter_schliessung_id: +sport.id })).toEqual(['Turnhalle']);
  expect(await names({ istausgabe: RUECKGABE, istschluessel: 0, filter_name: 'winter' })).toEqual([
    'Bund Winterdienst',
  ]);
  expect(await names({ filter_name: 'R&D' })).toEqual([]);

  const codes = new Map(
    (server.rows('server_keys' as never) as { bezeichnung: string; barcode: string }[]).map(
      ({ bezeichnung, barcode }) => [bezeichnung, barcode],
    ),
  );
  const scan = async (name: string) =>
    calls.searchSchluessel(codes.get(name) ?? name, 'schluessel', AUSGABE);
  expect(await scan('Ratssaal')).toMatchObject({ keys: [{ max: 4 }], objekt: 2 });
  expect(await scan('Alter Schuppen, vernichtet')).toMatchObject({ keys: [] });
  expect((await scan('S0')).keys).toBeUndefined();
});

it('somebody from outside gets a key and a bundle comes back', async () => {
  const { people, holder } = await calls.addNutzer({
    nutzername: 'neu',
    name: 'Neu',
    vorname: 'Nele',
    email: 'n@neu.example',
  });
  expect(holder.name).toBe('Neu Nele');
  expect(people.outsiders.find(({ id }) => id === holder.id)).toBeDefined();

  const [key] = await find({ filter_name: 'Turnhalle' });
  await calls.save(key, { ...newIssue(key, { ...start, istausgabe: AUSGABE }), holder });
  const bundles = { istausgabe: RUECKGABE, istschluessel: 0 };
  const [bund] = await find({ ...bundles, filter_name: 'Reinigung' });
  const quellen = await calls.getRueckgabeQuelle(bund);
  const move = newReturn('bund', quellen, { ...start, istausgabe: RUECKGABE });
  await calls.save(bund, { ...move, status: 1, date: '2026-04-01T00:00:00' });

  const [issue, back] = server.keyMoves().map(({ form }) => form);
  expect(issue).toEqual({
    schluesseln: key.id,
    bund: 0,
    ausgabe_id: key.id,
    ausgabe_anzahl: 1,
    ausgabe_terminausgabe: '2026-03-01 10:00:00',
    ausgabe_terminrueckgabe: '',
    ausgabe_von: 1,
    ausgabe_an: holder.id,
    ausgabe_anmerkung: '',
    us1: '',
    us2: '',
  });
  expect(back).toMatchObject({ schluesseln: 0, bund: bund.id, rueckgabe_von: 'x_2' });
});

it('somebody whose number the server did not tell gets no key', async () => {
  server.fail('addNutzer', { kind: 'lacks', part: 'nutzerid' });
  const added = calls.addNutzer({ nutzername: 'neu', name: 'Neu', vorname: 'Nele', email: 'n' });
  await expect(added).rejects.toMatchObject({ kind: 'incomplete' });
});

it('keeps the rows of a long list in their place when a key was given out', async () => {
  const search = TestBed.runInInjectionContext(() => new KeySearch(signal([])));
  search.filter.set(EVERYWHERE);
  await search.getSchluessel();
  const before = search.rows();
  const { key } = before.find(({ title }) => title.startsWith('Lehrerzimmer'))!;
  const holder = { id: 'i_3', name: '' };
  await calls.save(key, { ...newIssue(key, { ...start, istausgabe: AUSGABE }), holder });
  await search.getSchluessel();
  const anew = search.rows().filter((row) => !before.includes(row));
  expect(anew.map(({ closed, title }) => [closed, title])).toEqual([[true, 'Lehrerzimmer (5)']]);
});

it.each<[string, fault: FaultKind | undefined, ServerError['kind'], text: string]>([
  ['a reserved key', undefined, 'declined', 'Der Schlüssel ist für'],
  ['an unknown login', 'unknownToken', 'refused', 'um sich neu anzumelden'],
  ['the page of a Wi-Fi', 'loginPage', 'notJson', 'Verlangt das WLAN eine Anmeldung?'],
])('%s is no success', async (_, fault, kind, text) => {
  const [key] = await find({ filter_name: 'vorgemerkt' });
  for (const call of fault ? (['saveAusgabe', 'testConnection'] as const) : [])
    server.fail(call, { kind: fault! });
  const move = newIssue(key, { ...start, istausgabe: AUSGABE });
  const error = await calls.save(key, { ...move, holder: { id: 'i_3', name: '' } }).then(
    () => expect.fail('went well'),
    (error: ServerError) => error,
  );
  expect(error).toMatchObject({ kind, message: expect.stringContaining(text) });
  expect(error.message.includes('anzumelden')).toBe(kind === 'refused');
  expect(server.keyMoves()).toEqual([]);
});
