import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { type Methods, Refusal, type System } from '../native';
import { uriOf } from './files';

/** What the user does with the camera; without a picture or a code it is closed again. */
export interface View {
  /** JPEGs: the next photo, or what is chosen in the gallery. */
  pictures: readonly Buffer[];
  code?: string;
  /** The memory is short: Android ends the app while its camera is open. */
  endsApp?: boolean;
}

export function camera({ kind, folder, webPath, reportLater }: System, view: View): Methods {
  let count = 0;
  /** The plugins leave their files to the app. */
  const put = (place: string, picture: Buffer) => {
    const path = join(folder, place, `photo-${++count}.jpg`);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, picture);
    return { uri: uriOf(path), webPath: webPath(path) };
  };
  const temporary = kind === 'ios' ? 'tmp' : 'cache';
  return {
    // Android's old way, the only one whose photos outlive the end of the app
    getPhoto: () => {
      const [picture] = view.pictures;
      if (!picture) throw new Refusal('User cancelled photos app');
      const { uri: path, ...photo } = put('external/files/Pictures', picture);
      const data = { ...photo, path, format: 'jpeg', exif: {}, saved: true };
      if (!view.endsApp) return data;
      const taken = { pluginId: 'Camera', methodName: 'getPhoto', success: true, data };
      reportLater('App', 'appRestoredResult', taken);
      return new Promise(() => undefined);
    },
    takePhoto: () => {
      const [picture] = view.pictures;
      if (!picture) throw new Refusal('Cancelled', 'OS-PLUG-CAMR-0006');
      return { ...put(temporary, picture), type: 0, saved: true };
    },
    chooseFromGallery: () => {
      if (!view.pictures.length) throw new Refusal('Cancelled', 'OS-PLUG-CAMR-0020');
      return { results: view.pictures.map((one) => ({ ...put(temporary, one), type: 0 })) };
    },
  };
}

export function scanner(view: View): Methods {
  return {
    scanBarcode: () => {
      if (!view.code) throw new Refusal('Scanning cancelled.', 'OS-PLUG-BARC-0006');
      return { ScanResult: view.code, format: 0 };
    },
  };
}
