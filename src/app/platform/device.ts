import { Injectable, signal, type Signal } from '@angular/core';
import { App, type AppState } from '@capacitor/app';
import { Capacitor } from '@capacitor/core';
import { ScreenOrientation } from '@capacitor/screen-orientation';
import { SplashScreen } from '@capacitor/splash-screen';
import { StatusBar } from '@capacitor/status-bar';
import { isPlatform } from '@ionic/angular';
import { map } from 'rxjs';
import { version } from '../../../package.json';

import { pluginEvents } from './plugin-events';

export type DeviceKind = 'ios' | 'android' | 'web';

/** What the app asks of the device it runs on: who it is, how it is held, its bars. */
@Injectable({ providedIn: 'root' })
export class Device {
  readonly kind = Capacitor.getPlatform() as DeviceKind;

  /** Tablets of both makes, iPads among them. */
  readonly isTablet = isPlatform('tablet');

  /** Tells each time the app comes to the foreground or leaves it. */
  readonly active = pluginEvents<AppState>((report) =>
    App.addListener('appStateChange', report),
  ).pipe(map(({ isActive }) => isActive));

  readonly #turned = signal<OrientationType>(windowShape());

  /** How the device is held; of a window on a desktop, its shape. */
  readonly orientation: Signal<OrientationType> = this.#turned.asReadonly();

  constructor() {
    if (this.kind === 'web' && !matches('(pointer: coarse)')) {
      globalThis.addEventListener?.('resize', () => this.#turned.set(windowShape()));
      return;
    }
    const take = ({ type }: { type: OrientationType }) => this.#turned.set(type);
    ScreenOrientation.orientation().then(take, () => undefined);
    ScreenOrientation.addListener('screenOrientationChange', take).catch(() => undefined);
  }

  /** The window at this moment, in layout pixels. */
  size(): { width: number; height: number } {
    return { width: window.innerWidth, height: window.innerHeight };
  }

  /** Version of the running app; a browser knows the one of the build. */
  async version(): Promise<string> {
    if (this.kind === 'web') return version;
    return (await App.getInfo()).version;
  }

  /** Where there is no bar to hide, the screen is as wanted. */
  async hideStatusBar(): Promise<void> {
    if (this.kind !== 'web') await StatusBar.hide().catch(() => undefined);
  }

  /** The app stays as it is, behind the phone's start page. */
  async leaveApp(): Promise<void> {
    if (this.kind === 'android') await App.minimizeApp();
  }

  async hideSplashScreen(): Promise<void> {
    await SplashScreen.hide().catch(() => undefined);
  }
}

function matches(query: string): boolean {
  return globalThis.matchMedia?.(query).matches ?? false;
}

function windowShape(): OrientationType {
  return window.innerWidth > window.innerHeight ? 'landscape-primary' : 'portrait-primary';
}
