import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';

import type { TrialServer } from '../../../../server/server';
import { A, B, C, insertPlaces } from '../../../testing/places';
import { insert } from '../../../testing/rows';
import { provideScanner, TestScanner } from '../../../testing/scanner';
import { signedIn } from '../../../testing/server';
import { Scanner } from '../../platform/scanner';
import type { CodeKind } from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import { ELEMENTS } from '../../services/elements/kinds';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Codes } from './codes.service';

let server: TrialServer;
let db: DbService;
/** What the user was asked, except for whether he wants a new code at all. */
let asked: string[];
let agrees: boolean;

beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular(), provideScanner()] });
  server = await signedIn();
  db = TestBed.inject(DbService);
  [asked, agrees] = [[], false];
  vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockImplementation(async (text) => {
    if (!text.includes('hat schon')) return true;
    asked.push(text);
    return agrees;
  });
  await insertPlaces(db);
});
afterEach(() => server.close());

/** Holds a label before the scanner for a record; yields the code that it has then. */
async function scan(kind: CodeKind, id: number, code: string): Promise<unknown> {
  (TestBed.inject(Scanner) as TestScanner).next = code;
  await TestBed.inject(Codes).replace(kind, { id, barcode: 'own' });
  const sql = `SELECT barcode FROM ${ELEMENTS[kind].table} WHERE id = ?`;
  return (await db.query<{ barcode: string }>({ sql, parameters: [id] })).rows[0].barcode;
}

const label = (kind: 'raeume' | 'energie', id: number, more = '') =>
  db.query({
    sql: `UPDATE ${ELEMENTS[kind].table} SET barcode = 'A-1'${more} WHERE id = ?`,
    parameters: [id],
  });

it.each([
  ['another room', A, '', 'Raum Flur (OH › Altbau)'],
  ['a floor', C, '', 'Etage Keller (OH › Altbau)'],
  ['an archived room', A, ', archiviert = 1', undefined],
  ['the room itself', B, '', undefined],
])('asks before a room takes a label that is on %s', async (_, id, more, name) => {
  await label('raeume', id, more);
  const before = id === B ? 'A-1' : '';
  expect(await scan('raeume', B, 'A-1')).toBe(name ? before : 'A-1');
  expect(asked.map((text) => text.replaceAll('\u00a0', ' '))).toEqual(
    name ? [expect.stringContaining(`${name}<br>`)] : [],
  );
  agrees = true;
  expect(await scan('raeume', B, 'A-1')).toBe('A-1');
});

describe('a meter', () => {
  const [mine, other] = [A, B];
  let there: { id: number; barcode: string | null; e_datensammler: string | null };
  beforeEach(async () => {
    there = server
      .rows('vrk_energie')
      .find(({ e_bezeichnung }) => e_bezeichnung === 'Stromzähler')!;
    await insert(db, 'vrk_energie', { id: mine, online_id: 99998, barcode: 'own' });
  });

  it('takes the label of another one only if the user wants that', async () => {
    await insert(db, 'vrk_energie', { id: other, e_datensammler: 'Z-7', barcode: 'A-1' });
    expect(await scan('energie', mine, 'A-1')).toBe('own');
    expect(asked).toEqual([expect.stringContaining('Datensammler Z-7')]);
    agrees = true;
    expect(await scan('energie', mine, 'A-1')).toBe('A-1');
  });

  it.each<[string, boolean, (() => unknown)?]>([
    ['is asked about one that only the server has', true],
    [
      'without an answer takes the label',
      false,
      () => server.fail('loadEnergie', { kind: 'errorBefore' }),
    ],
    [
      'may have the label of one that has got another one here',
      false,
      () => insert(db, 'vrk_energie', { id: other, online_id: there.id, barcode: 'new' }),
    ],
    [
      'asks no server with the whole stock here',
      false,
      () => insert(db, 'vrk_energie', { online: 0 }),
    ],
  ])('%s', async (_, asks, prepare) => {
    await prepare?.();
    expect(await scan('energie', mine, there.barcode!)).toBe(asks ? 'own' : there.barcode);
    expect(asked).toEqual(asks ? [expect.stringMatching(`${there.e_datensammler} Strom.*›`)] : []);
  });
});
