/*
 * Tests how a measure goes up: first the entry alone, with the new ids of its parents and its
 * costs as a number, then whole uploads from a local database to a trial server. Those insert
 * rows, send them through the upload service and compare what the server holds with what stays on
 * the device. Server and services are set up anew before each of them.
 */
import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../../server/server';
import { A, addPhoto, B, C } from '../../../../testing/places';
import { insert, row } from '../../../../testing/rows';
import { signedIn } from '../../../../testing/server';
import { Files } from '../../../platform/files';
import { DbService } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { UploadResults } from '../upload/upload-results';
import { measureEntry } from './measure-records';
import type { ParentPair } from './module-records';
import { ModuleUpload } from './module-upload.service';

type Measure = Partial<Row<'vrk_massnahmen'>>;

/** Of a service check whose parts all have the same number on the device. */
const QS: ParentPair[] = ['bew_bbt', 'bew_bba', 'bew_rb', 'komp', 'qs'].map((typ, i) => ({
  altID: String(A),
  neuID: i + 1,
  typ,
}));
/**
 * No `typ`, and the ids mix numbers and texts, so both sides of a pair have to be converted before
 * they match or go up.
 */
const PLAIN: ParentPair[] = [
  { altID: 7, neuID: 7 },
  { altID: A, neuID: '9' },
];

// In `QS` the new ids count from 1 in the order of the list, so `bew_rb` gives 3 and `qs` gives 5.
// A measure at a room takes 3 as its `bewertung_id`, one at an installation 2, and one that also
// names a component 1. What no pair names, such as 7 or -1 with `QS`, goes up unchanged.
it.each<[string, Measure, ParentPair[], Measure]>([
  ['ServiceCheck', { aid: A, stufe_dup: A }, QS, { aid: 5, stufe_dup: 4 }],
  ['ServiceCheck', { aid: 7, stufe_dup: -1 }, QS, { aid: 7, stufe_dup: -1 }],
  ['Reinigung', { aid: A, bewertung_id: A, raum_id: 3 }, QS, { aid: 5, bewertung_id: 3 }],
  ['Anlagen', { aid: A, bewertung_id: A, anlage_id: 3 }, QS, { aid: 5, bewertung_id: 2 }],
  ['Anlagen', { bewertung_id: A, anlage_id: 3, teil_id: 4 }, QS, { bewertung_id: 1 }],
  ['QuickCheck', { aid: A, bewertung_id: A }, PLAIN, { aid: 9, bewertung_id: A }],
  ['zb', { aid: 7 }, PLAIN, { aid: 7 }],
  ['Standart', { aid: 7, stufe_dup: A }, QS, { aid: 0, stufe_dup: A }],
])('sends a measure of %s %o with the new ids of its parents', (mn_art, given, pairs, expected) => {
  const measure = { stufe_dup: -1, ...given, mn_art } as Measure;
  expect(
    measureEntry(row('vrk_massnahmen', measure) as Row<'vrk_massnahmen'>, pairs),
  ).toMatchObject(expected);
});

// A point groups thousands and a comma starts the decimals, so `1.500,50` becomes 1500.5. A value
// that is a number already skips the parsing, and a text without a clear number goes up as typed.
it.each([
  ['12,5', 12.5],
  ['1500', 1500],
  ['1.500,50', 1500.5],
  [7.5, 7.5],
  // nobody can tell here which of two numbers it is
  ['1.125', '1.125'],
  ['ca. 100', 'ca. 100'],
])('sends the costs %o as %o', (typed, kosten) => {
  const measure = { mn_art: 'Standart', kosten: typed } as Measure;
  expect(measureEntry(row('vrk_massnahmen', measure) as Row<'vrk_massnahmen'>)).toMatchObject({
    kosten,
  });
});

describe('on a device', () => {
  let server: TrialServer;
  let db: DbService;
  let upload: ModuleUpload;

  beforeEach(async () => {
    server = await signedIn();
    db = TestBed.inject(DbService);
    upload = TestBed.inject(ModuleUpload);
  });
  afterEach(() => server.close());

  const sql = async (text: string) =>
    (await db.query<Record<string, unknown>>({ sql: text, parameters: [] })).rows;
  const onServer = (id: unknown) => server.rows('vrk_massnahmen').find((each) => each.id === id);

  it('takes only what the reply names off the device; its photos are due under the new id', async () => {
    const measure = { mn_art: 'Standart', erledigt: 40, kosten: '12,5' as never };
    await insert(
      db,
      'vrk_massnahmen',
      { ...measure, id: A, beschreibung: 'Filter tauschen' },
      { ...measure, id: B, beschreibung: 'Riss schließen' },
    );
    const [{ id: spez_id }] = await sql(
      "INSERT INTO vrk_spezifikationen (id, name, speztyp, typ) VALUES (900, 'Los', 'massnahmen', 'text') RETURNING id",
    );
    await insert(db, 'vrk_spezifikation_value_mn', {
      target_id: A,
      spez_id: spez_id as number,
      value: '3',
    });
    await addPhoto(db, TestBed.inject(Files), 'stmnbilder', A);

    // B is missing from the reply though the request succeeds. As `results` is passed, the upload
    // reports B there instead of failing.
    server.fail('uploadmn', { kind: 'skips', id: B });
    const results = new UploadResults();
    const [{ neuID }] = await upload.send('massnahmen', [A, B], { results });
    expect(results.of({ kind: 'massnahmen', id: A })).toMatchObject({ online_id: neuID });
    expect(results.left).toMatchObject([{ is: 'unclear', id: B, name: 'Riss schließen' }]);
    expect(onServer(neuID)).toMatchObject({ beschreibung: 'Filter tauschen', kosten: 12.5 });
    expect(server.rows('vrk_spezifikation_value_mn')).toContainEqual(
      expect.objectContaining({ target_id: neuID, spez_id, value: '3' }),
    );
    expect(await sql('SELECT id FROM vrk_massnahmen')).toEqual([{ id: B }]);
    expect(await sql('SELECT tp, lokalid, tosend FROM bilder_protokoll ORDER BY id')).toEqual([
      { tp: 'stmnbilder', lokalid: neuID, tosend: 1 },
    ]);
  });

  it('keeps measures until the server knows their evaluation', async () => {
    await insert(db, 'vrk_raumbuch_quickcheck', { id: A, bezeichnung: 'Rundgang' });
    // a known service check, though its number is high
    await insert(db, 'vrk_audits', { id: A, online_id: A });
    const measure = { aid: A, mn_art: 'QuickCheck', beschreibung: 'Putzen' };
    await insert(
      db,
      'vrk_massnahmen',
      { ...measure, id: A },
      { ...measure, id: B, aid: 7 },
      { ...measure, id: C, mn_art: 'ServiceCheck' },
    );
    // The call fails because of A, yet B goes up in it: 7 is an evaluation that the server knows,
    // and the query below no longer finds B.
    await expect(upload.send('massnahmen', [A, B])).rejects.toThrow(
      /Geht mit der zugehörigen Bewertung hoch: Maßnahme Putzen<br>In „Checks“ wartet: Check Rundgang$/,
    );
    expect(await upload.send('massnahmen', [C])).toHaveLength(1);
    expect(await sql('SELECT id FROM vrk_massnahmen')).toEqual([{ id: A }]);

    // The pair releases A from waiting and turns its `aid` into 31.
    const [{ neuID }] = await upload.send('massnahmen', [A], {
      parents: [{ altID: A, neuID: 31 }],
    });
    expect(onServer(neuID)).toMatchObject({ aid: 31, mn_art: 'QuickCheck' });
  });
});
