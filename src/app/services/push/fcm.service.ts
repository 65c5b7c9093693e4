import { inject, Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { Push } from '../../platform/push';
import { Store } from '../../platform/store';
import { log } from '../log';

interface PushMessage {
  title: string;
  body: string;
  tap?: boolean;
}

/** Registers the device for push messages and keeps its token for the server. */
@Injectable({ providedIn: 'root' })
export class FcmService {
  readonly #push = inject(Push);
  readonly #store = inject(Store);

  /** Messages to show while the app is open. Received ones are only traced, so none come yet. */
  readonly pushMessage = new Subject<PushMessage>();

  /** Asks the user once. Fails where push messages are refused or the device has no push service. */
  async registerNotifications(): Promise<void> {
    if (!this.#push.available) throw new Error('No push service');
    let state = await this.#push.permission();
    if (state === 'prompt') state = await this.#push.requestPermission();
    if (state !== 'granted') throw new Error('User denied permissions!');
    await this.#push.register();
  }

  async addListeners(): Promise<void> {
    this.#push.token.subscribe((token) => void this.saveTokenToFirestore(token));
    this.#push.registrationError.subscribe((error) =>
      console.error(`Registration error: ${error}`),
    );
    this.#push.received.subscribe((message) => log('Push received', message));
    this.#push.tapped.subscribe(({ actionId, inputValue }) =>
      log('Push tapped', [actionId, inputValue]),
    );
  }

  async saveTokenToFirestore(token: string | undefined): Promise<void> {
    if (token) await this.#store.set('pi', token);
  }
}
