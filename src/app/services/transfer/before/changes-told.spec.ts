import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../../assets/i18n/de.json';
import { provideDatabase } from '../../../../testing/database';
import { A, B, C, insertPlaces } from '../../../../testing/places';
import { DbService } from '../../db/db.service';
import { ChangesTold } from './changes-told.service';
import type { Unguarded } from './changed-elsewhere';

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideTranslateService({ lang: 'de' })],
  });
  TestBed.inject(TranslateService).setTranslation('de', de);
});

const told = (...records: object[]) =>
  TestBed.inject(ChangesTold).text(records as readonly Unguarded[]);

const START = 'Der Keller steht seit Montag unter Wasser. ';

it.each([
  ['Filter fehlt.', 'Vorsicht!', 'Filter fehlt.', 'Vorsicht!'],
  [
    `${START}Filter fehlt.`,
    `${START}Vorsicht, Kabel liegt frei!`,
    '…Filter fehlt.',
    '…Vorsicht, Kabel liegt frei!',
  ],
  [`${START}Pumpen`, `${START}Pumpe läuft`, '…Pumpen', '…Pumpe läuft'],
  // one has only gone on
  [START.trim(), `${START}Pumpe läuft`, '…Wasser.', '…Wasser. Pumpe läuft'],
  ['Trocken', `${START}Filter fehlt.`, 'Trocken', `${START}Filter fehlt.`],
  // two signs that begin with the same half
  [`${START}😀`, `${START}😁`, '…😀', '…😁'],
  ['x'.repeat(50) + 'a', 'x'.repeat(50) + 'b', `…${'x'.repeat(20)}a`, `…${'x'.repeat(20)}b`],
])('shows where two texts differ: %s | %s', async (here, there, own, other) => {
  const differences = [{ field: 'st_anmerkung', here, there }];
  const text = await told({ kind: 'stoerungen', id: 1, beschreibung: 'Wasser', differences });
  expect(text).toContain(`(hier ${own}, dort ${other})`);
});

it('shows more of the texts of a single field', async () => {
  const field = { field: 'st_anmerkung', here: 'Trocken', there: START.repeat(9) };
  const fault = { kind: 'stoerungen', id: 1, beschreibung: 'Wasser', differences: [field] };
  expect(await told(fault)).toContain(`, dort ${START.repeat(7).trim()}…)`);
  const two = { ...fault, differences: [field, { ...field, field: 'beschreibung' }] };
  for (const records of [[two], [fault, fault], [fault, { kind: 'mangel', id: 1 }]])
    expect(await told(...records)).toContain(', dort Der Keller steht seit Montag unter…)');
});

it('says where a place or a meter is', async () => {
  await insertPlaces(TestBed.inject(DbService));
  const meter = {
    e_bezeichnung: 'Strom',
    e_datensammler: '4711',
    bezeichnung2: 'OH->Altbau->Strom',
  };
  const text = await told(
    { kind: 'raeume', id: B, geschoss: 1, bezeichnung: 'Heizung' },
    { kind: 'anlagen', id: A, name: 'Kessel' },
    { kind: 'teile', id: A, bezeichnung: 'Pumpe' },
    { kind: 'energie', id: 1, ...meter },
    { kind: 'objekte', id: A, kurzname: 'OH' },
  );
  const names = [
    'Raum Heizung (OH › Altbau)',
    'Anlage Kessel (OH › Altbau › Heizung)',
    'Bauteil Pumpe (OH › Altbau › Kessel)',
    'Datensammler 4711 Strom (OH › Altbau)',
    'Objekt OH',
  ];
  expect(text.replaceAll('\u00a0', ' ')).toContain(`: ${names.join(', ')}`);
});

it.each([
  ['Raum (hier Heizung, dort Flur)', 'raum_id', B, A],
  ['Raum (hier leer, dort Flur)', 'raum_id', '', A],
  // it would only say one name twice
  ['Raum', 'raum_id', B, C],
  // the device may not know a new one
  ['Raum', 'raum_id', B, 4711],
  ['Gebäude', 'geb_id', 4711, A],
  ['Kategorie', 'tech_id', A, B],
])('tells where an installation is here and there: %s', async (name, field, here, there) => {
  const db = TestBed.inject(DbService);
  await insertPlaces(db);
  const rename = "UPDATE vrk_raumbuch SET bezeichnung = 'Heizung' WHERE id = ?";
  await db.query({ sql: rename, parameters: [C] });
  const differences = [{ field, here: `${here}`, there: `${there}` }];
  const text = await told({ kind: 'anlagen', id: A, name: 'Kessel', differences });
  expect(text.endsWith(`: ${name}`)).toBe(true);
});
