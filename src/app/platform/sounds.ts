import { Injectable } from '@angular/core';
import { NativeAudio } from '@capacitor-community/native-audio';
import { Capacitor } from '@capacitor/core';

/** Short sounds, which lie in `assets/audio`. */
@Injectable({ providedIn: 'root' })
export class Sounds {
  readonly #loaded = new Set<string>();

  /** A browser refuses it before the first tap on the page. */
  async play(name: string): Promise<void> {
    if (!this.#loaded.has(name)) await this.#load(name);
    this.#loaded.add(name);
    await NativeAudio.play({ assetId: name });
  }

  async #load(name: string): Promise<void> {
    const file = `assets/audio/${name}.mp3`;
    const place = Capacitor.isNativePlatform()
      ? { assetPath: `public/${file}` }
      : { assetPath: file, isUrl: true };
    await NativeAudio.preload({ assetId: name, volume: 1, audioChannelNum: 1, ...place });
  }
}
