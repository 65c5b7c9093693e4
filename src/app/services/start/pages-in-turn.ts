import { inject, Injectable } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { from, lastValueFrom, type Observable } from 'rxjs';

import { ModuleStart } from './module-start.service';

/**
 * A browser must hold every page before the user goes where there is no network. They come one after
 * the other once the first page stands: a slow line is there for what he opens.
 */
@Injectable({ providedIn: 'root' })
export class PagesInTurn implements PreloadingStrategy {
  #last: Promise<unknown> = inject(ModuleStart).started;

  preload(_route: Route, load: () => Observable<unknown>): Observable<unknown> {
    // What doesn't come is asked for again when the user goes on to another page. Without a network
    // nothing is asked for: a browser may remember the failure until the app starts anew.
    const page = () =>
      navigator.onLine && lastValueFrom(load(), { defaultValue: null }).catch(() => null);
    this.#last = this.#last.then(page);
    return from(this.#last);
  }
}
