import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import type { CodedPlace } from './places-with-code';
import { getElementbyBarcode, roomWithCode } from './stored-codes';

it('finds the element that carries a code, first the installation in use', async () => {
  const db = testDatabase();
  await insert(
    db,
    'vrk_anlagen',
    { id: 4, objekt_id: 9, name: 'alte Lüftung', barcode: "A'1", archiviert: 1 },
    { id: 5, objekt_id: 9, name: 'Lüftung', barcode: "A'1" },
    { id: 6, objekt_id: 9, name: 'alter Kessel', barcode: 'alt', archiviert: 1 },
  );
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 6, anlage_id: 5, bezeichnung: 'Filter', barcode: "A'1" },
    { id: 7, anlage_id: 5, bezeichnung: 'Motor', barcode: 'M' },
    { id: 8, anlage_id: 99, bezeichnung: 'lose', barcode: 'L' },
  );
  await insert(db, 'vrk_raumbuch', { id: 3, objekt_id: 9, bezeichnung: 'Keller', barcode: 'K' });
  const none = { id: 0, name: '', objekt_id: 0, anlage_id: 0, teil_id: 0, raum_id: 0 };
  const found = async (code: string, ...typs: CodedPlace[]) => getElementbyBarcode(db, code, typs);
  expect(await found("A'1", 'anlage', 'teil')).toEqual({
    ...none,
    id: 5,
    name: 'Lüftung',
    objekt_id: 9,
    anlage_id: 5,
  });
  expect(await found('M', 'anlage', 'teil')).toEqual({
    ...none,
    id: 7,
    name: 'Motor',
    objekt_id: 9,
    teil_id: 7,
  });
  expect(await found('alt', 'anlage')).toMatchObject({ id: 6, anlage_id: 6 });
  expect(await found('K', 'teil', 'raum')).toMatchObject({ id: 3, raum_id: 3 });
  for (const [code, typ] of [
    ['L', 'teil'],
    ["A'1", 'raum'],
    ['', 'anlage'],
  ] as const) {
    expect(await found(code, typ)).toEqual(none);
  }
});

it('finds a room by its code, of several the first one by name, with its building', async () => {
  const db = testDatabase();
  await insert(
    db,
    'vrk_raumbuch',
    { id: 10, gebaeude: 3, barcode: 'etage' },
    { id: 12, geschoss: 10, bezeichnung: 'Flur', barcode: 'büro' },
    { id: 11, geschoss: 10, objekt_id: 2, bezeichnung: 'Büro', barcode: 'büro' },
    { id: 13, geschoss: 10, bezeichnung: 'Archiv', barcode: 'büro', archiviert: 1 },
    { id: 14, geschoss: 99, gebaeude: 4, barcode: 'on a floor that is not here' },
  );
  const place = { id: 11, bezeichnung: 'Büro', geschoss: 10, gebaeude: 3, objekt_id: 2 };
  expect(await roomWithCode(db, 'büro')).toEqual(place);
  expect(await roomWithCode(db, 'on a floor that is not here')).toMatchObject({ gebaeude: 4 });
  for (const code of ['etage', 'Büro']) expect(await roomWithCode(db, code)).toBeUndefined();
});
