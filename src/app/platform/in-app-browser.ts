import { Injectable } from '@angular/core';
import { Browser } from '@capacitor/browser';
import { Capacitor } from '@capacitor/core';

/** Shows a web page over the app, with a button that closes it; a browser opens a window. */
@Injectable({ providedIn: 'root' })
export class InAppBrowser {
  async open(address: string): Promise<void> {
    if (!/^https?:\/\//i.test(address)) throw new Error('Only web pages can be opened');
    if (Capacitor.isNativePlatform()) await Browser.open({ url: address });
    else window.open(address, '_blank', 'noopener,noreferrer');
  }
}
