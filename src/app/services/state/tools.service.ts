import { computed, inject, Injectable, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';

import { Store } from '../../platform/store';

export interface ConfigEntry {
  readonly key: string;
  readonly value: string;
}

export interface UserEntry {
  readonly id: number;
  readonly name: string;
}

/** What the whole app shares while it runs. State only: what works on it lies in the files beside. */
@Injectable({ providedIn: 'root' })
export class ToolsService {
  readonly #store = inject(Store);

  readonly version = signal('');
  /** Absolute location of the app folder `Tarvo/`, with a "/" at its end. */
  readonly Tarvopfad = signal('');
  /** Server id of the signed-in user, 0 for nobody. */
  readonly userId = signal(0);
  readonly eingelogt = signal(false);
  readonly isAdmin = signal(true);
  /**
   * The app was updated since the account was downloaded, which is `due` again; `needed` where the
   * modules can't work before.
   */
  readonly update = signal<'' | 'due' | 'needed'>('');
  /** What the settings' tab shows of it. */
  readonly anzahlupdate = computed(() => (this.update() ? '1' : ''));
  /** What the module menu says in its place: a text, which may hold `<b>` and `<br>`, or its key. */
  readonly meldung = signal('');

  readonly useBigclass = signal(false);
  readonly platformWidth = signal(0);
  readonly isIOS = signal(false);
  readonly isTabletiPad = signal(false);

  readonly lang = signal(this.#stored('lang', 'de'));
  /** The object chosen last in data collection. */
  readonly DefaultObjektId = signal(Number.parseInt(this.#stored('defaultobjektid', '0')) || 0);
  /** JPEG quality of photos, in percent. */
  readonly bilderauflosung = signal(Number.parseInt(this.#stored('bilderauflosung', '100')) || 100);

  readonly config = signal<readonly ConfigEntry[]>([]);
  /** Module name to the ids of the objects that the user may see there; no entry means all. */
  readonly objekteRechte = signal<Readonly<Record<string, readonly number[]>>>({});
  readonly users = signal<readonly UserEntry[]>([]);

  /** A channel and no signal: a running upload must see every single false, also a short one. */
  readonly inUpload = new BehaviorSubject(false);
  /** The progress overlay shows a second bar, for the picture in transfer. */
  readonly showbildertasksprogress = signal(true);

  #stored(key: string, initial: string): string {
    const value = this.#store.get(key);
    if (value) return value;
    void this.#store.set(key, initial);
    return initial;
  }
}
