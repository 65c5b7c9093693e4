import type { PluginListenerHandle } from '@capacitor/core';
import { Observable } from 'rxjs';

/** What a plugin reports; nothing where the device lacks the plugin. */
export function pluginEvents<T>(
  listen: (report: (event: T) => void) => Promise<PluginListenerHandle>,
): Observable<T> {
  return new Observable((events) => {
    const listener = listen((event) => events.next(event)).catch(() => undefined);
    return () => void listener.then((handle) => handle?.remove());
  });
}
