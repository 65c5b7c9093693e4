import { Capacitor } from '@capacitor/core';

import type { Opener } from './connection';

export const openDatabase: Opener = async (elsewhere) => {
  const open: Opener = Capacitor.isNativePlatform()
    ? (await import('./phone')).openPhone
    : (await import('./browser')).openBrowser;
  return open(elsewhere);
};
