import { Injectable } from '@angular/core';

/** Stands in until service checks can be sent. */
@Injectable({ providedIn: 'root' })
export class ServiceCheckUpload {
  /** The whole upload button. Completes when it is over, however it ended: read the list anew then. */
  async upload(_ids: readonly number[]): Promise<void> {}

  /** Pictures that had stayed behind have gone up alone. */
  async pictures(): Promise<void> {}
}
