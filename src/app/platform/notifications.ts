import { Injectable } from '@angular/core';
import { Capacitor } from '@capacitor/core';
import { LocalNotifications } from '@capacitor/local-notifications';

import { pluginEvents } from './plugin-events';

const SILENT = 'silent';

/** Notifications that the app itself posts on the device. */
@Injectable({ providedIn: 'root' })
export class Notifications {
  /** The user has tapped one, maybe to start the app. */
  readonly tapped = pluginEvents((report) =>
    LocalNotifications.addListener('localNotificationActionPerformed', report),
  );

  /** Asks the user once, which works in the foreground only. */
  async allow(): Promise<void> {
    // a browser would ask everybody who opens the page
    if (!Capacitor.isNativePlatform()) return;
    const { display } = await LocalNotifications.checkPermissions();
    if (display.startsWith('prompt')) await LocalNotifications.requestPermissions();
  }

  /** It makes no sound. `kind` is what Android's settings call such notifications. */
  async post(id: number, title: string, body: string, kind: string): Promise<void> {
    // without a channel it would have the phone's sound
    if (Capacitor.getPlatform() === 'android')
      await LocalNotifications.createChannel({ id: SILENT, name: kind, importance: 2 });
    // an exact one would open Android's settings for alarms
    const notification = { id, title, body, channelId: SILENT, isExactNotification: false };
    await LocalNotifications.schedule({ notifications: [notification] });
  }

  async withdraw(id: number): Promise<void> {
    await LocalNotifications.removeDeliveredNotificationsById({ ids: [id] });
  }
}
