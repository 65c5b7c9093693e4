import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import de from '../../../assets/i18n/de.json';
import en from '../../../assets/i18n/en.json';
import { testDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { getPrio, prioClass, standardPrio } from './priorities';

it('names the priorities of one kind, and knows their colour and which one is the default', async () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService({ lang: 'de' })] });
  const db = testDatabase();
  const translate = TestBed.inject(TranslateService);
  translate.setTranslation('de', de);
  translate.setTranslation('en', en);
  const time = (reaktionszeit: string, reaktionseinheit: string) => ({
    typ: 1,
    reaktionszeit,
    reaktionseinheit,
  });
  await insert(
    db,
    'vrk_prioritaeten',
    { id: 1, pos: 2, name: 'Mittel', color: 'yellow', standard: 1, ...time('3', 'd') },
    { id: 2, pos: 1, name: 'Hoch', color: 'red', standard: 1, ...time('1', 'h') },
    { id: 3, pos: 2, name: 'Egal', color: 'blue', text: 'irgendwann', ...time('9', 'x') },
    { id: 4, pos: 3, name: 'Termin', text: 'nach Absprache', isttermin: 1, ...time('5', 'm') },
    { id: 5, name: 'Dringend', text: 'heute', typ: 4, reaktionszeit: '4', reaktionseinheit: 'h' },
  );

  const names = async (typ: '1' | '4') => (await getPrio(db, translate, typ)).map((p) => p.name);
  expect(await names('1')).toEqual([
    'Hoch (1 Stunde)',
    'Egal (9 )',
    'Mittel (3 Tage)',
    'Termin (nach Absprache)',
  ]);
  expect(await names('4')).toEqual(['Dringend (heute)']);
  translate.use('en');
  expect((await names('1'))[0]).toBe('Hoch (1 hour)');

  const prios = await getPrio(db, translate, '1');
  // of several the last one
  expect(standardPrio(prios)?.id).toBe(1);
  const classes = ['2', 1, 3, '', null].map((id) => prioClass(prios, id));
  expect(classes).toEqual(['rc', 'yc', '', '', '']);
});
