import { isDevMode } from '@angular/core';
import { Capacitor } from '@capacitor/core';

/** The first start needs the line and the processor for itself. */
const DELAY = 5000;

/**
 * Lets a browser keep the built files, so that the app starts without a network; a phone has them
 * installed. Where the browser refuses, the app goes on as it is.
 */
export function keepApp(): void {
  if (isDevMode() || Capacitor.isNativePlatform()) return;
  setTimeout(async () => {
    try {
      await navigator.serviceWorker.register('service-worker.js');
      const { active } = await navigator.serviceWorker.ready;
      // Not every browser lets it begin by itself.
      active?.postMessage({ action: 'INITIALIZE' });
    } catch (error) {
      console.warn('The app will not start without a network', error);
    }
  }, DELAY);
}
