import { inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, skip } from 'rxjs';

import { SharedService } from '../../services/shared/shared.service';
import { onViewEntered } from '../classes/view-entered';

/**
 * Does the work whenever the page comes into view again, and when an upload has ended whose overlay
 * was closed: objects may be back on the server by then, and records have other ids.
 */
export function onObjectsChanged(work: () => unknown): void {
  onViewEntered(work);
  inject(SharedService)
    .hochgeladenWurdeAbgebbrochenObservable.pipe(skip(1), filter(Boolean), takeUntilDestroyed())
    .subscribe(work);
}
