import { type Plugin, type PluginListenerHandle, registerPlugin } from '@capacitor/core';

import type { Beacon, StandingNotice } from './beacons';

/**
 * The app's own, in `native/beacon-ranging`. Ranging is for iOS alone, as Android finds beacons over
 * Bluetooth; staying awake is for Android alone.
 */
interface BeaconRangingPlugin extends Plugin {
  /** Android: tells what the location is for, if a question for it follows. */
  explainLocation(): Promise<void>;
  /** Asks for the location at all times, not only while the app is in use. */
  requestPermission(): Promise<void>;
  startRanging(region: { uuid: string }): Promise<void>;
  stopRanging(region: { uuid: string }): Promise<void>;
  stayAwake(notice: StandingNotice): Promise<void>;
  letSleep(): Promise<void>;
  /** On both: the screen stays on without a tap until it is called with false. */
  keepScreenOn(wanted: { on: boolean }): Promise<void>;
  /** About once a second, with all beacons of one UUID that are around. */
  addListener(
    event: 'ranged',
    report: (seen: { beacons: Beacon[] }) => void,
  ): Promise<PluginListenerHandle>;
}

export const BeaconRanging = registerPlugin<BeaconRangingPlugin>('BeaconRanging');
