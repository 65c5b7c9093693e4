import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

import type { FileOpenerOptions } from '@capacitor-community/file-opener';
import type { Channel, ScheduleOptions } from '@capacitor/local-notifications';

import { type Methods, Refusal, type System } from '../native';

const UNIMPLEMENTED = 'UNIMPLEMENTED';

/** What the phone around the app does and is. */
interface Around {
  /** Another app is to show what lies at the address. */
  show(address: string): void;
  turned(): boolean;
  /** A notification appears, with or without the phone's sound. */
  notify(title: string, sounds: boolean): void;
}

/** The small plugins, by their names. */
export function system({ kind }: System, around: Around): Record<string, Methods> {
  const ios = kind === 'ios';
  const onlyAndroid = () => {
    if (ios) throw new Refusal('Not implemented on iOS.', UNIMPLEMENTED);
  };
  const resizeMode = () => {
    if (!ios) throw new Refusal('not implemented', UNIMPLEMENTED);
    return { mode: 'native' };
  };
  const sounds = new Set<string>();
  const channels = new Map([['default', 3]]);
  const done = () => undefined;
  return {
    App: {
      getInfo: () => ({ name: 'Tarvo', id: 'app.tarvo.field', build: '1', version: '1.0.0' }),
      minimizeApp: onlyAndroid,
    },
    Badge: { set: done },
    Browser: { open: ({ url }: { url: string }) => around.show(url) },
    FileOpener: {
      open: ({ filePath }: FileOpenerOptions) => {
        if (!existsSync(fileURLToPath(filePath))) throw new Refusal('File not found', '9');
        around.show(filePath);
      },
    },
    Keyboard: { getResizeMode: resizeMode },
    LocalNotifications: {
      checkPermissions: () => ({ display: 'granted' }),
      requestPermissions: () => ({ display: 'granted' }),
      createChannel: ({ id, importance = 3 }: Channel) => {
        onlyAndroid();
        channels.set(id, importance);
      },
      schedule: ({ notifications }: ScheduleOptions) => {
        for (const { title, channelId = 'default' } of notifications) {
          const importance = ios ? 1 : channels.get(channelId);
          // Android shows none whose channel it doesn't know
          if (importance) around.notify(title, importance > 2);
        }
        return { notifications: notifications.map(({ id }) => ({ id })) };
      },
      removeDeliveredNotificationsById: done,
    },
    NativeAudio: {
      preload: ({ assetId }: { assetId: string }) => {
        if (sounds.has(assetId)) throw new Refusal('Audio Asset already exists');
        sounds.add(assetId);
      },
      unload: ({ assetId }: { assetId: string }) => void sounds.delete(assetId),
      play: ({ assetId }: { assetId: string }) => {
        if (!sounds.has(assetId)) throw new Refusal('Asset is not loaded');
      },
    },
    ScreenOrientation: { orientation: () => orientation(around.turned()) },
    SplashScreen: { hide: done },
    StatusBar: { hide: done },
  };
}

export function orientation(turned: boolean) {
  return { type: turned ? 'landscape-primary' : 'portrait-primary' };
}
