import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { IconBadge } from '../../platform/badge';
import { Beacons } from '../../platform/beacons';
import { Notifications } from '../../platform/notifications';
import { Back } from '../back/back.service';
import { BackgroundService } from '../background/background.service';
import { log } from '../log';

const NOTIFICATION = 1;

/** Tells whoever isn't looking at the app of activities nearby: a number on its icon, a notification. */
@Injectable({ providedIn: 'root' })
export class NearbyNotice {
  readonly #back = inject(Back);
  readonly #background = inject(BackgroundService);
  readonly #badge = inject(IconBadge);
  readonly #beacons = inject(Beacons);
  readonly #notifications = inject(Notifications);
  readonly #translate = inject(TranslateService);

  /** Not known at first: one may be left of the last time. */
  #posted?: boolean;
  #last: Promise<void> = Promise.resolve();

  constructor() {
    this.#notifications.tapped.subscribe(() => {
      // a dialog may hold what was entered, and its page waits for it
      if (!this.#back.covered()) void this.#back.leaveFor('notifications');
    });
  }

  /** Asks the user once. Never fails. */
  async allow(): Promise<void> {
    await this.#notifications.allow().catch((error) => log('Notification', error));
  }

  /** To be called again and again: what the device refuses now it may take later. */
  show(count: number): void {
    this.#badge.set(count).catch((error) => log('Badge', error));
    const wanted = count > 0 && this.#background.appinBackground;
    this.#last = this.#last
      .then(() => this.#notify(wanted))
      .catch((error) => log('Notification', error));
  }

  /** Says that the app looks for beacons, which keeps it awake in the background. Never fails. */
  async stand(wanted: boolean): Promise<void> {
    const text = (key: string): string => this.#translate.instant(key);
    const notice = {
      title: text('SERVICES.beacons.awake'),
      text: text('SERVICES.beacons.awakehint'),
      kind: text('HOME.ACCOUNT.taskinbg'),
    };
    // without it the app sleeps after a while, as any other
    await this.#beacons
      .stayAwake(wanted ? notice : undefined)
      .catch((error) => log('stayAwake', error));
  }

  async #notify(wanted: boolean): Promise<void> {
    if (wanted === this.#posted) return;
    if (wanted) {
      const [title, body, kind] = [
        'SERVICES.tools.message2',
        'SERVICES.tools.message3',
        'SERVICES.beacons.nearby',
      ].map((key): string => this.#translate.instant(key));
      await this.#notifications.post(NOTIFICATION, title, body, kind);
    } else {
      await this.#notifications.withdraw(NOTIFICATION);
    }
    this.#posted = wanted;
  }
}
