import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { provideScanner, TestScanner } from '../../../testing/scanner';
import { Scanner } from '../../platform/scanner';
import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ToolsService } from '../../services/state/tools.service';
import { Codes } from './codes.service';

let db: DbService;
let codes: Codes;
let scanner: TestScanner;
let told: string[];

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideIonicAngular(),
      provideScanner(),
      provideTranslateService(),
    ],
  });
  db = TestBed.inject(DbService);
  codes = TestBed.inject(Codes);
  scanner = TestBed.inject(Scanner) as TestScanner;
  TestBed.inject(ToolsService).userId.set(7);
  told = [];
  const overlays = TestBed.inject(OverlaysService);
  vi.spyOn(overlays, 'presentAlert').mockImplementation(async (text) => void told.push(text));
  vi.spyOn(overlays, 'confirm').mockResolvedValue(true);

  for (const barcode of ['eins', 'zwei', 'zwei', 'drei'])
    await insert(db, 'vrk_anlagen', { barcode, printed: 1 });
  await insert(db, 'vrk_anlagen_teile', { id: 1, anlage_id: 4, barcode: 'teil', printed: 1 });
  await insert(db, 'vrk_raumbuch', { id: 1, barcode: 'raum' });
});

const NEW = expect.stringMatching(/^7\d{10}$/);

it.each<[string, number, string, string | undefined, string[]]>([
  ['a code of its own', 1, "O'Neill & #1", "O'Neill & #1", []],
  ['its own code again', 1, 'eins', 'eins', []],
  ["a component's code", 1, 'teil', 'teil', []],
  ["another installation's code", 1, 'drei', undefined, ['ANLAGEN.message17']],
  ['a code of two others', 1, 'zwei', NEW, ['ANLAGEN.message22']],
  ['its own code, which another one has too', 2, 'zwei', NEW, ['ANLAGEN.message22']],
  ['a new code before its first save', 0, 'vier', 'vier', []],
  [
    "another installation's code before its first save",
    0,
    'drei',
    undefined,
    ['ANLAGEN.message17'],
  ],
])('an installation gets %s', async (_what, id, scanned, code, alerts) => {
  const read = () =>
    db.query(
      qb
        .selectFrom('vrk_anlagen')
        .select(['barcode', 'printed', 'in_bearbeitung'])
        .where('id', '=', id),
    );
  const [before] = (await read()).rows;
  scanner.next = scanned;
  expect(await codes.replace('anlagen', { id, barcode: before?.barcode })).toEqual(code);
  expect(told).toEqual(alerts);
  const stored = code ? { barcode: code, printed: 0, in_bearbeitung: 1 } : before;
  expect((await read()).rows).toEqual(id ? [stored] : []);
});

it.each<[string, number, string, string | undefined, string | null]>([
  ['a code of its own', 1, 'neu', 'neu', 'neu'],
  ['its own code again', 1, 'eins', 'eins', 'eins'],
  ["another item's code", 1, 'zwei', undefined, 'eins'],
  ["another item's code before its first save", 0, 'zwei', undefined, 'eins'],
])('equipment gets %s', async (_what, id, scanned, code, stored) => {
  await insert(db, 'vrk_equipment', { id: 1, barcode: 'eins' }, { id: 2, barcode: 'zwei' });
  scanner.next = scanned;
  expect(await codes.replace('equipment', { id, barcode: 'eins' })).toBe(code);
  expect(told).toEqual(code ? [] : ['EQUIPMENT.message19']);
  const { rows } = await db.query(
    qb.selectFrom('vrk_equipment').select(['barcode', 'in_bearbeitung']).where('id', '=', 1),
  );
  expect(rows).toEqual([{ barcode: stored, in_bearbeitung: code ? 1 : 0 }]);
});

it('marks a room, and the installation of a component, unless the whole object goes up', async () => {
  const marked = async (table: 'vrk_anlagen' | 'vrk_raumbuch') =>
    (await db.query(qb.selectFrom(table).select('id').where('in_bearbeitung', '=', 1))).rows;
  scanner.next = 'neu';
  await codes.replace('teile', { id: 1, barcode: 'teil' }, { marks: false });
  expect(await marked('vrk_anlagen')).toEqual([]);
  await codes.replace('teile', { id: 1, barcode: 'neu' });
  expect(await marked('vrk_anlagen')).toEqual([{ id: 4 }]);
  await codes.replace('raeume', { id: 1, barcode: 'raum' });
  expect(await marked('vrk_raumbuch')).toEqual([{ id: 1 }]);
});

it('keeps text, cancelled and failed apart, and can scan again after each', async () => {
  const outcomes = [];
  for (const next of ['A&1#2', undefined, new Error('No <camera>'), 'B']) {
    scanner.next = next;
    outcomes.push([await codes.scan(), ...told.splice(0)]);
  }
  expect(outcomes).toEqual([['A&1#2'], [undefined], [undefined, 'No &lt;camera&gt;'], ['B']]);
  expect(codes.scanning()).toBe(false);
});

it('makes no code twice, out of the user and the local time', () => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 12) });
  const second = Date.UTC(2026, 5, 1, 12) / 1000;
  expect([codes.newCode(), codes.newCode()]).toEqual([`7${second}`, `7${second + 1}`]);
  vi.useRealTimers();
});
