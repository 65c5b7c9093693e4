/*
 * Fills the tables of outsiders, closures, keys and pieces with hand-written rows. Outsiders and
 * closures go in first, then keys and bundles pass through the same inner function, which writes
 * one row for the key and one for each group of its pieces. A single counter numbers both kinds,
 * so the order of the lists decides ids and barcodes.
 */
import type { Store } from '../store.ts';

/** What can be with a key or a bundle. */
export const KEY_STATUS = {
  deposited: 1,
  issued: 2,
  defective: 3,
  lost: 4,
  destroyed: 5,
  bundled: 6,
  blocked: 7,
} as const;

/**
 * The entries name a status by its word, and the number is looked up when the pieces are written.
 */
type Status = keyof typeof KEY_STATUS;

/** Their numbers are those of users too. */
const OUTSIDERS = [
  ['wiegand', 'Wiegand', 'Paul', 'paul@wiegand.example'],
  ['morgenstern', 'Morgenstern', 'Ida', 'ida@morgenstern.example'],
  ['obrien', "O'Brien", 'Sean', 'sean@obrien.example'],
] as const;

/**
 * Entries refer to a closure by its position here, counted from 1: 'Ratssaal' says 3, the Rathaus
 * one. A new closure belongs at the end, and 0 matches none of these.
 */
const CLOSURES = [
  [1, 'Schließanlage Hauptgebäude', 'Anlage 4711, Baujahr 2014'],
  [1, "Schließanlage 'Sport'", 'Turnhalle und Geräteräume'],
  [2, 'Schließanlage Rathaus', ''],
] as const;

/** How many pieces are where, and who has them or had them last. */
type Pieces = readonly (readonly [status: Status, count: number, holder?: string])[];

interface More {
  readonly blocked?: 0 | 1;
  readonly reserved?: string;
}

type Entry = readonly [name: string, objekt_id: number, closure: number, Pieces, More?];

/**
 * The first key gets 1201 and the eleventh 1211, so a key put in between shifts the numbers of
 * those after it and of the bundles, which begin at 1212.
 */
const KEYS: readonly Entry[] = [
  [
    'Haupteingang',
    1,
    1,
    [
      ['deposited', 3],
      ['issued', 1, 'i_3'],
      ['issued', 2, 'x_3'],
    ],
  ],
  [
    'Heizungskeller',
    1,
    1,
    [
      ['deposited', 0],
      ['issued', 1, 'i_7'],
    ],
  ],
  ['Turnhalle', 1, 2, [['deposited', 2]]],
  [
    'Lehrerzimmer',
    1,
    1,
    [
      ['deposited', 1],
      ['defective', 1],
      ['lost', 1, 'i_5'],
      ['blocked', 2],
    ],
  ],
  ["Generalschlüssel 'Süd', vorgemerkt", 1, 1, [['deposited', 1]], { reserved: 'i_8' }],
  ['Tresor, gesperrt', 1, 0, [['deposited', 1]], { blocked: 1 }],
  ['Neuer Anbau, bestellt', 1, 0, [['deposited', 0]]],
  ['Alter Schuppen, vernichtet', 1, 0, [['destroyed', 1]]],
  ['Serverraum, Teil eines Bundes', 1, 1, [['bundled', 1]]],
  ['Ratssaal', 2, 3, [['deposited', 4]]],
  ['Gartentor', 3, 0, [['deposited', 1]]],
];

const BUNDLES: readonly Entry[] = [
  ['Bund Hausmeister', 1, 1, [['deposited', 1]]],
  ['Bund Reinigung', 1, 1, [['issued', 1, 'x_2']]],
  ['Bund Vertretung', 1, 2, [['defective', 1]]],
  ['Bund Winterdienst', 1, 0, [['lost', 1, 'i_7']]],
  ['Bund Aufzug', 1, 1, [['blocked', 1]]],
  ['Bund Altbau, vernichtet', 1, 1, [['destroyed', 1]]],
  ['Bund Rathaus', 2, 3, [['deposited', 1]]],
];

export function addKeys(store: Store): void {
  for (const outsider of OUTSIDERS)
    store.run(
      'INSERT INTO server_outsiders (nutzername, name, vorname, email) VALUES (?, ?, ?, ?)',
      ...outsider,
    );
  for (const closure of CLOSURES)
    store.run('INSERT INTO server_closures (objekt_id, text, besch) VALUES (?, ?, ?)', ...closure);

  let id = 1200;
  const add = (
    kind: 'schluessel' | 'bund',
    [name, objekt_id, closure, pieces, { blocked = 0, reserved = '' } = {}]: Entry,
  ) => {
    // The increment happens inside the text, so this has to come before the insert that uses `id`.
    // The first key becomes S11201, the first bundle B11212.
    const barcode = `${kind === 'bund' ? 'B' : 'S'}${10_000 + ++id}`;
    // No columns are named, so the eight values must stand in the order of the table's own
    // columns.
    store.run(
      'INSERT INTO server_keys VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
      ...[id, kind, objekt_id, closure, name, barcode, blocked, reserved],
    );
    // A status may come twice with different holders: 'Haupteingang' has 3 deposited, 1 issued to
    // i_3 and 2 to x_3, which makes three rows. A count of 0 still gets its row.
    for (const [status, count, holder = ''] of pieces)
      store.run(
        'INSERT INTO server_key_pieces (key_id, status, count, holder) VALUES (?, ?, ?, ?)',
        ...[id, KEY_STATUS[status], count, holder],
      );
  };
  for (const key of KEYS) add('schluessel', key);
  for (const bundle of BUNDLES) add('bund', bundle);
}
