import { inject, Injectable, signal } from '@angular/core';

import { Store } from '../../platform/store';

/** What is known of the beacon locations around the device. */
@Injectable({ providedIn: 'root' })
export class BeaconsService {
  readonly BeaconsArray = signal<readonly unknown[]>([]);
  /** Locations whose beacons are in range now. */
  readonly ActiveSortIds = signal<readonly number[]>([]);
  /** Activities that wait at the locations nearby. */
  readonly totalakts = signal(0);
  /** The app looks for them in the background too, on iOS. */
  readonly useMonitoring = signal(inject(Store).get('useMonitoring') === '1');
}
