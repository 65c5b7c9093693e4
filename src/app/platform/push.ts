import { Injectable } from '@angular/core';
import { Capacitor, type PermissionState } from '@capacitor/core';
import {
  type ActionPerformed,
  PushNotifications,
  type PushNotificationSchema,
} from '@capacitor/push-notifications';
import { ReplaySubject, Subject } from 'rxjs';
import { environment } from '../../environments/environment';

/**
 * The push service of the device. Without a cloud project there is none: Android would end the app
 * at the attempt to register.
 */
@Injectable({ providedIn: 'root' })
export class Push {
  readonly available = Capacitor.isNativePlatform() && environment.firebaseConfig.appId !== '';

  /** Keep their last value, because the device may report before anybody listens. */
  readonly token = new ReplaySubject<string>(1);
  readonly registrationError = new ReplaySubject<string>(1);

  readonly received = new Subject<PushNotificationSchema>();
  readonly tapped = new ReplaySubject<ActionPerformed>(1);

  #listening?: Promise<unknown>;

  async permission(): Promise<PermissionState> {
    return (await PushNotifications.checkPermissions()).receive;
  }

  /** Shows the system's dialog. */
  async requestPermission(): Promise<PermissionState> {
    return (await PushNotifications.requestPermissions()).receive;
  }

  /** Completes when the request is made; the token follows on `token`. */
  async register(): Promise<void> {
    await (this.#listening ??= this.#listen());
    await PushNotifications.register();
  }

  #listen(): Promise<unknown> {
    return Promise.all([
      PushNotifications.addListener('registration', ({ value }) => this.token.next(value)),
      PushNotifications.addListener('registrationError', ({ error }) =>
        this.registrationError.next(error),
      ),
      PushNotifications.addListener('pushNotificationReceived', (message) =>
        this.received.next(message),
      ),
      PushNotifications.addListener('pushNotificationActionPerformed', (action) =>
        this.tapped.next(action),
      ),
    ]);
  }
}
