import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { Device } from '../app/platform/device';

/** Lets another app come in front of this one, and leave again: `const hide = hiding(); hide(true)`. */
export function hiding(): (hidden: boolean) => void {
  const active = new Subject<boolean>();
  Object.assign(TestBed.inject(Device), { active });
  return (hidden) => active.next(!hidden);
}
