import { signal } from '@angular/core';

declare const isLive: unique symbol;

export type Live<T> = T & { readonly [isLive]: true };

/**
 * A record that is changed in place, also after an `await`. Whatever shows it is drawn anew then, so
 * nobody has to ask for that: a badge with yesterday's number of photos can't come about.
 */
export function live<T extends object>(record: T): Live<T> {
  const changes = signal(0);
  return new Proxy(record, {
    get(target, key) {
      changes();
      return Reflect.get(target, key);
    },
    set(target, key, value) {
      const changed = Reflect.get(target, key) !== value;
      Reflect.set(target, key, value);
      if (changed) changes.update((count) => count + 1);
      return true;
    },
  }) as Live<T>;
}
