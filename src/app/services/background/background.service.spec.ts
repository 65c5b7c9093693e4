import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { Device } from '../../platform/device';
import { Store } from '../../platform/store';
import { BackgroundService } from './background.service';

it.each([
  { stored: undefined, states: [false, true, false], kept: '1' },
  { stored: '1', states: [false, true, false], kept: '1' },
  { stored: '0', states: [false, false, false], kept: '0' },
])('follows the app with the setting $stored', async ({ stored, states, kept }) => {
  const active = new Subject<boolean>();
  TestBed.configureTestingModule({ providers: [{ provide: Device, useValue: { active } }] });
  const store = TestBed.inject(Store);
  if (stored) await store.set('usebg', stored);
  const background = TestBed.inject(BackgroundService);
  // the settings page may say it once more
  await background.enablingbg(background.getStatus());
  const seen: boolean[] = [];
  background.appinBackgroundObservable.subscribe((hidden) => seen.push(hidden));
  active.next(false);
  active.next(true);
  expect(seen).toEqual(states);
  expect(store.get('usebg')).toBe(kept);
});
