import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import { readingText } from './reading-text';

it.each([
  ['2026-10-01 00:00:00', 'ENERGIE.standon'],
  ['0000-00-00 00:00:00', '99.999,50'],
  ['', '99.999,50'],
])('a reading of the date "%s" is called "%s"', (ev_datum, text) => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const reading = { id: 1, online_id: 1, ev_datum, ev_zaehlerstand: '99999,5' };
  expect(readingText(TestBed.inject(TranslateService), reading)).toBe(text);
});
