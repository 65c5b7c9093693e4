import { map } from 'rxjs';

import { BeaconRanging } from './beacon-ranging';
import type { Beacon, Beacons } from './beacons';
import { pluginEvents } from './plugin-events';

/** iOS hides beacons from Bluetooth scans. */
export class IosBeacons implements Beacons {
  readonly reports = pluginEvents<{ beacons: Beacon[] }>((report) =>
    BeaconRanging.addListener('ranged', report),
  ).pipe(map(({ beacons }) => beacons));

  #uuids: readonly string[] = [];

  async start(uuids: readonly string[]): Promise<void> {
    this.#uuids = uuids;
    await Promise.all([
      BeaconRanging.requestPermission(),
      ...uuids.map((uuid) => BeaconRanging.startRanging({ uuid })),
    ]);
  }

  async stop(): Promise<void> {
    await Promise.all(this.#uuids.map((uuid) => BeaconRanging.stopRanging({ uuid })));
  }

  /** Following the location does it, which ranging comes with. */
  async stayAwake(): Promise<void> {}
}
