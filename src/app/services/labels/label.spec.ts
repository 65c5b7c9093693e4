import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { DbService } from '../db/db.service';
import { fillLabel, Labels, stringToBytes } from './label';

const LAYOUT = '^FD#2#^FS^FD#4#^FS^FD#5#^FS^FD#3##7#^FS#6#';

it.each([
  ['Heizungsanlage', 'Heizungsanlage', ''],
  ['Lüftungsanlage Bürogebäude Nord', 'Lüftungsanlage', 'Bürogebäude Nord'],
  ['Kältemaschine Kellergeschoss Ost Halle 3', 'Kältemaschine', 'Kellergeschoss Ost'],
  ['Brandschutzklappenanlage', 'Brandschutzklappenan', 'lage'],
  ['Abluft^XA ~JA__Halle', 'Abluft-XA -JA_Halle', ''],
  ['Pumpe $& 5', 'Pumpe $& 5', ''],
  ['Şişli – „Žižkov“ ', 'Sisli - "Zizkov" ', ''],
  ['Größe Ø 5 m³', 'Größe Ø 5 m³', ''],
  ['Ku\u0308che… łódź', 'Küche... lódz', ''],
  ['Sacré-Cœur\u200b 2', 'Sacré-Coeur 2', ''],
  ['Помпа 1 ＾ş＿＿', '----- 1 -s_', ''],
])('prints the name "%s" on its lines and never as a command', (name, line1, line2) => {
  expect(fillLabel(LAYOUT, '', { code: 'A-1', name, kind: 'Anlage' })).toBe(
    `^FDA-1^FS^FD${line1}^FS^FD${line2}^FS^FDAnlage:#7#^FS`,
  );
});

it('prints copies and label data', () => {
  const daten = { lvpos: '01.02', spez: '4711' };
  const label = { code: 'A-1', name: 'Pumpe', kind: 'Anlage', copies: 2, daten };
  expect(fillLabel('#3#|#7#|#6#|#1#', 'Werk Şişli – 1', label)).toBe(
    'LV Pos:01.02|Inv.No. 4711|^PQ2,1,5,Y|Werk Sisli - 1',
  );
});

it('gives no label without a layout, and none for a code that the printer would obey', async () => {
  TestBed.configureTestingModule({ providers: [provideDatabase(), provideTranslateService()] });
  const labels = TestBed.inject(Labels);
  const label = { code: 'A-1', name: 'Pumpe', kind: 'Anlage' };
  expect(await labels.getZPLCode(label)).toBe(false);

  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_druckerkonf', { aktiv: 0 }, { aktiv: 1, zplcode: '#2#' });
  expect(await labels.getZPLCode(label)).toBe('A-1');
  for (const code of ['A^1', 'A~1', 'A__1', 'A#4#1', 'AŞ1']) {
    await expect(labels.getZPLCode({ ...label, code })).rejects.toThrow('codefail');
  }
});

it('sends one byte for each character', () => {
  expect([...stringToBytes('Räum€')]).toEqual([0x52, 0xe4, 0x75, 0x6d, 0xac]);
});
