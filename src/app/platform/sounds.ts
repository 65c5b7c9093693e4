import { Injectable } from '@angular/core';
import { NativeAudio } from '@capacitor-community/native-audio';
import { Capacitor } from '@capacitor/core';

/** Short sounds, which lie in `assets/audio`. */
@Injectable({ providedIn: 'root' })
export class Sounds {
  readonly #loaded = new Map<string, Promise<void>>();

  /** A browser refuses it before the first tap on the page. */
  async play(name: string): Promise<void> {
    const loaded = this.#loaded.get(name) ?? this.#load(name);
    this.#loaded.set(name, loaded);
    // the next time may go better
    loaded.catch(() => this.#loaded.delete(name));
    await loaded;
    await NativeAudio.play({ assetId: name });
  }

  async #load(name: string): Promise<void> {
    const file = `assets/audio/${name}.mp3`;
    const place = Capacitor.isNativePlatform()
      ? { assetPath: `public/${file}` }
      : { assetPath: file, isUrl: true };
    // Android may keep it longer than the page that loaded it, and takes none twice
    await NativeAudio.unload({ assetId: name }).catch(() => undefined);
    await NativeAudio.preload({ assetId: name, volume: 1, audioChannelNum: 1, ...place });
  }
}
