import { computed, inject, Injectable, signal } from '@angular/core';
import { AlertController, type AlertOptions } from '@ionic/angular';

import { formatted } from '../formats/text';
import { revealPage } from './reveal-page';

/** How alerts open. Pages use `OverlaysService` and `Prompts`. */
@Injectable({ providedIn: 'root' })
export class Alerts {
  readonly #controller = inject(AlertController);
  /** The texts of those on screen. */
  readonly #open = signal<readonly string[]>([]);

  /** Ends when everything that was only told has been read. */
  #read: Promise<unknown> = Promise.resolve();

  readonly showing = computed(() => this.#open().length > 0);

  /** Completes once it is on screen. What opens next waits until it was read. */
  async tell(msg: string, header: string): Promise<void> {
    const earlier = this.#read;
    const told = this.open(msg, header, ['OK']);
    const closed = told.then((alert) => alert?.onDidDismiss()).catch(() => undefined);
    this.#read = Promise.all([earlier, closed]);
    await told;
  }

  /** Nothing while the same text is on screen: a double tap must not ask twice. */
  async open(
    msg: string,
    header: string,
    buttons: AlertOptions['buttons'],
    options: AlertOptions = {},
  ): Promise<HTMLIonAlertElement | undefined> {
    if (this.#open().includes(msg)) return undefined;
    this.#open.update((open) => [...open, msg]);
    await this.#read;
    const alert = await this.#controller.create({ header, message: msg, buttons, ...options });
    // Ionic shows messages as plain text, which keeps every other alert of the app safe.
    const message = alert.querySelector('.alert-message');
    if (message) message.innerHTML = formatted(msg);
    const closed = (open: readonly string[]) => open.filter((text) => text !== msg);
    void alert.onDidDismiss().then(() => {
      this.#open.update(closed);
      revealPage();
    });
    await alert.present();
    return alert;
  }
}
