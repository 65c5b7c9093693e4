/*
 * Walks the selection across its limit: 24 objects are out and two are offered, so one fits and
 * the second is too many. Button, alert and emitted objects are checked along the way.
 */
import { inputBinding, outputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { OverlaysService } from '../../../services/screen/overlays.service';
import { ObjektAuswahlComponent } from './objekt-auswahl.component';
import type { DaObjekt } from './objekte-data';

afterEach(() => vi.unstubAllGlobals());

it('offers as many objects as a device may have out', async () => {
  // An observer that does nothing: no resize is ever reported.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe = vi.fn();
      disconnect = vi.fn();
    },
  );
  TestBed.configureTestingModule({
    providers: [provideIonicAngular(), provideRouter([]), provideTranslateService()],
  });
  // Resolves at once, so no alert opens, and its calls can be counted.
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  // The index becomes the id, so A is 0 and B is 1.
  const objekte = ['A', 'B'].map((kurzname, id) => ({ id, kurzname }) as DaObjekt);
  let taken: readonly DaObjekt[] = [];
  const fixture = TestBed.createComponent(ObjektAuswahlComponent, {
    bindings: [
      inputBinding('objekte', () => objekte),
      inputBinding('InBearbeitungObjekte', () => 24),
      inputBinding('objekthatinfo', () => new Set()),
      outputBinding<readonly DaObjekt[]>('herunterladen', (chosen) => (taken = chosen)),
    ],
  });
  const choice = fixture.componentInstance;
  const button = async () => {
    // Signals reach the template with the next rendering; without waiting, the old button would be
    // found.
    await fixture.whenStable();
    const element: HTMLElement = fixture.nativeElement;
    return element.querySelector<HTMLElement>('ion-button.column');
  };
  // Nothing ticked, no button.
  expect(await button()).toBeNull();
  // 24 and 1 make 25, which is still allowed. Brackets reach the protected member.
  choice['countBearbeitung'](objekte[0], true);
  expect(await button()).not.toBeNull();
  choice['countBearbeitung'](objekte[1], true);
  // At 26 the button is gone and one alert was shown.
  expect([await button(), told.mock.calls.length]).toEqual([null, 1]);
  choice['countBearbeitung'](objekte[0], false);
  // one that the search hides is taken along
  choice['searchTerm'].set('a ');
  (await button())!.click();
  // 'a ' is trimmed and hides B, yet B is taken. The count stays at 1, as unticking is silent.
  expect([taken, told.mock.calls.length]).toEqual([[objekte[1]], 1]);
});
