/*
 * Checks that upload progress sent through the shared subjects reaches the wait overlay, and that
 * this stops once the injector that the page was made in is destroyed.
 */
import { createEnvironmentInjector, EnvironmentInjector } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { OverlaysService } from '../../services/screen/overlays.service';
import { SharedService } from '../../services/state/shared.service';
import { ListenClass } from './listen-class';

class Page extends ListenClass {}

it('shows how far an upload is, until the page is closed', () => {
  TestBed.configureTestingModule({ providers: [provideIonicAngular(), provideTranslateService()] });
  const shown = vi.spyOn(TestBed.inject(OverlaysService), 'setwaitprogress');
  const shared = TestBed.inject(SharedService);
  // The page injects its DestroyRef from here, so destroying this injector ends the page's
  // subscriptions without a component.
  const place = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
  place.runInContext(() => new Page().loadObservables());

  shared.textSubject.next('no task yet');
  expect(shown).not.toHaveBeenCalled();
  // Tasks and step are only stored; the percent triggers the call, one per round. 2 of 3 gives 66,
  // cut and not rounded, and 5 of 4 gives 125, as nothing caps it.
  for (const [step, tasks] of [
    [2, 3],
    [5, 4],
  ]) {
    shared.settasks(tasks);
    shared.setstep(step);
    shared.bilderProzentSubject.next(40);
  }
  expect(shown.mock.calls).toEqual([
    ['no task yet', 66, 40],
    ['no task yet', 125, 40],
  ]);
  place.destroy();
  shared.textSubject.next('closed');
  expect(shown).toHaveBeenCalledTimes(2);
});
