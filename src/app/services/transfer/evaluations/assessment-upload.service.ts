import { Injectable } from '@angular/core';

/** Sends condition assessments with the defects and measures that were found in them. */
@Injectable({ providedIn: 'root' })
export class AssessmentUpload {
  /** The whole upload button. Completes when it is over, however it ended: read the list anew then. */
  upload(_ids: readonly number[]): Promise<void> {
    return Promise.reject(new Error('Not built yet'));
  }
}
