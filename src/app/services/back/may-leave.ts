import { inject } from '@angular/core';
import { type CanDeactivateFn, Router } from '@angular/router';

import { AGREED, Back } from './back.service';

/** Asks before a page ends; one that another page is opened upon stays as it is. */
export const mayLeave: CanDeactivateFn<unknown> = () => {
  const { replaceUrl, info } = inject(Router).currentNavigation()!.extras;
  return !replaceUrl || info === AGREED || inject(Back).mayLeavePage();
};
