import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { provideScanner, type TestScanner } from '../../../../testing/scanner';
import { Scanner } from '../../../platform/scanner';
import { DbService } from '../../../services/db/db.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { RoomScanComponent } from './room-scan.component';

const HERE = { objekt_id: 1, geb_id: 2 };

it.each([
  ['here', 11, undefined],
  ['next door', 12, 'ANLAGEN.message19'],
  ['far away', 12, 'ANLAGEN.message18'],
  ['nowhere', 12, 'ANLAGEN.barcodenotfound'],
  // a floor is no room
  ['floor', 12, 'ANLAGEN.barcodenotfound'],
])(
  'an installation moves only within its building: the label says "%s"',
  async (code, raum_id, told) => {
    TestBed.configureTestingModule({
      providers: [
        provideDatabase(),
        provideIonicAngular(),
        provideScanner(),
        provideTranslateService(),
      ],
    });
    await insert(
      TestBed.inject(DbService),
      'vrk_raumbuch',
      { id: 10, objekt_id: 1, gebaeude: 2, barcode: 'floor' },
      { id: 11, objekt_id: 1, geschoss: 10, barcode: 'here' },
      { id: 20, objekt_id: 1, gebaeude: 3 },
      { id: 21, objekt_id: 1, geschoss: 20, barcode: 'next door' },
      { id: 31, objekt_id: 9, geschoss: 10, barcode: 'far away' },
    );
    const alert = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
    (TestBed.inject(Scanner) as TestScanner).next = code;
    const fixture = TestBed.createComponent(RoomScanComponent);
    const before = { ...HERE, etage_id: 10, raum_id: 12 };
    fixture.componentRef.setInput('place', before);
    await fixture.componentInstance['scanraum']();
    expect(fixture.componentInstance.place()).toEqual({ ...before, raum_id });
    expect(alert.mock.lastCall?.[0]).toBe(told);
  },
);
