import { WebPlugin } from '@capacitor/core';

import type { Order, VelkarmainPlugin } from './rfid-reader';

/** A browser has no reader: all that it is told succeeds, and no tags come. */
export class velkarmainWeb extends WebPlugin implements VelkarmainPlugin {
  readonly startlistener = done;
  readonly connect = done;
  startStream = done;
  stopStream = done;
}

async function done(options: Order): Promise<unknown> {
  return options;
}
