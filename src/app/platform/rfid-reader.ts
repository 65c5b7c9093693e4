import { inject, Injectable } from '@angular/core';
import { registerPlugin } from '@capacitor/core';
import { fromEvent, map, type Observable } from 'rxjs';

import { Device } from './device';
import { Store } from './store';

export interface Order {
  value: string;
}

/** A native part by the app's own makers: it finds the reader and hears its tags. */
export interface VelkarmainPlugin {
  startlistener(options: Order): Promise<unknown>;
  /** "connect" or "disconnect". */
  connect(options: Order): Promise<unknown>;
  startStream(options: Order): Promise<unknown>;
  stopStream(options: Order): Promise<unknown>;
}

const velkarmain = registerPlugin<VelkarmainPlugin>('velkarmain', {
  web: async () => new (await import('./rfid-web')).velkarmainWeb(),
});

/** The reader of radio tags. It answers with events of the window. */
@Injectable({ providedIn: 'root' })
export class RfidReader {
  readonly #kind = inject(Device).kind;
  readonly #store = inject(Store);

  /** What was read: 1, or texts of tags with commas between them. */
  readonly streamed = said('streamevent', 'event');

  /** The name of the reader. */
  readonly named = said('devicenotification', 'device');

  /** Only Android has the native part. */
  available(): boolean {
    return this.#kind === 'android' || this.#standsIn();
  }

  async tell(order: keyof VelkarmainPlugin, value: string): Promise<unknown> {
    if (!this.#standsIn()) return velkarmain[order]({ value });
    return (await import('./rfid-stand-in')).standIn[order]({ value });
  }

  #standsIn(): boolean {
    return this.#kind === 'web' && this.#store.get('rfidstandin') === '1';
  }
}

/** What the native part says stands on the event itself. */
function said(event: string, field: string): Observable<unknown> {
  return fromEvent<Event>(window, event).pipe(
    map((raised) => (raised as unknown as Record<string, unknown>)[field]),
  );
}
