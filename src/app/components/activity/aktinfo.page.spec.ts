import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import type { Aktdata } from '../../services/activities/offered';
import { DialogRef } from '../dialog/dialog-ref';
import { PopuphelperPage } from './aktinfo.page';

const activity: Aktdata = {
  beschreibung: '',
  ih: 1,
  prioname: 'Hoch',
  typ2: 'Wartung',
  elemente: '<b>Kessel</b><script>alert(1)</script> 2',
};

it.each<[string, 'akt' | 'rma', Partial<Aktdata>, string[]]>([
  ['one-time', 'akt', {}, ['Wartung', 'Kessel 2']],
  ['one-time with priority', 'akt', { ih: '0' }, ['Hoch', 'Wartung', 'Kessel 2']],
  ['periodical', 'rma', { ih: 0, beschreibung: 'Öl <5l' }, ['Öl <5l', 'Kessel 2']],
])('shows what belongs to a %s activity', (_, typ, given, expected) => {
  TestBed.configureTestingModule({
    providers: [
      provideIonicAngular(),
      provideTranslateService(),
      { provide: DialogRef, useValue: new DialogRef(() => undefined) },
    ],
  });
  const fixture = TestBed.createComponent(PopuphelperPage);
  fixture.componentRef.setInput('typ', typ);
  fixture.componentRef.setInput('aktdata', { ...activity, ...given });
  fixture.detectChanges();
  const shown = fixture.nativeElement.querySelectorAll('dd') as NodeListOf<HTMLElement>;
  expect(Array.from(shown, ({ textContent }) => textContent)).toEqual(expected);
});
