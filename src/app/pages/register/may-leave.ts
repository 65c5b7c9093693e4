import { inject } from '@angular/core';
import { type CanDeactivateFn, Router } from '@angular/router';

/** A page with a form that may hold what is stored nowhere else. */
interface PageWithForm {
  mayLeave(): Promise<boolean>;
}

/** Asks before a page ends; one that another page is opened upon stays as it is. */
export const mayLeave: CanDeactivateFn<PageWithForm> = (page) => {
  const navigation = inject(Router).currentNavigation();
  const ends = navigation?.trigger === 'popstate' || navigation?.extras.replaceUrl;
  return !ends || page.mayLeave();
};
