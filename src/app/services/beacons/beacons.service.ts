import { Injectable, signal } from '@angular/core';

/** What is known of the beacon locations around the device. */
@Injectable({ providedIn: 'root' })
export class BeaconsService {
  readonly BeaconsArray = signal<readonly unknown[]>([]);
  /** Activities that wait at the locations nearby. */
  readonly totalakts = signal(0);
}
