import { inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';

import { SharedService } from '../../state/shared.service';

/**
 * Does the work when an upload has ended, also one that another page began and left running: records
 * may have gone from the device, and others have other ids.
 */
export function onUploadEnded(work: () => unknown): void {
  inject(SharedService).uploadEnded.pipe(takeUntilDestroyed()).subscribe(work);
}
