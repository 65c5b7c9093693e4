import { Injectable } from '@angular/core';
import { App, type RestoredListenerEvent } from '@capacitor/app';
import {
  Camera as CameraPlugin,
  CameraErrorCode,
  CameraResultType,
  CameraSource,
  MediaTypeSelection,
} from '@capacitor/camera';
import { Capacitor } from '@capacitor/core';
import { filter, map } from 'rxjs';

import { toJpeg } from './jpeg';
import { NotAllowed } from './not-allowed';
import { pluginEvents } from './plugin-events';

/** Longest side of an imported picture, in pixels. */
const IMPORT_SIDE = 800;

interface Picked {
  /** JPEGs in the order in which they were chosen. */
  pictures: Blob[];
  /** Chosen files that are not among them: beyond the limit, or no readable picture. */
  leftOut: number;
}

@Injectable({ providedIn: 'root' })
export class Camera {
  readonly #onPhone = Capacitor.isNativePlatform();

  /** Its camera can cost the app its life: the photo then comes with the next start, in `restored`. */
  readonly endsApp = Capacitor.getPlatform() === 'android';

  /** The address of that photo, or why there is none; neither when the user cancelled. */
  readonly restored = pluginEvents<RestoredListenerEvent>((report) =>
    App.addListener('appRestoredResult', report),
  ).pipe(
    filter(({ pluginId, methodName }) => pluginId === 'Camera' && methodName === 'getPhoto'),
    map(({ data, error }): { photo?: string; error?: string } =>
      isCancelled(error) ? {} : { photo: data?.path, error: error?.message },
    ),
  );

  /**
   * Takes a photo as an upright JPEG, `quality` in percent; a phone also puts it into its album.
   * Completes with the absolute address to copy it from, or with null when the user cancelled.
   */
  async take(quality: number): Promise<string | null> {
    if (!this.#onPhone) {
      const [photo] = await chooseFiles({ capture: true });
      if (!photo) return null;
      const asTaken = photo.type === 'image/jpeg' && quality >= 100;
      return URL.createObjectURL(asTaken ? photo : await toJpeg(photo, quality));
    }
    const options = { quality, correctOrientation: true, saveToGallery: true };
    const photo = await unlessCancelled(
      this.endsApp ? takeOnAndroid(options) : CameraPlugin.takePhoto(options),
    );
    if (!photo) return null;
    if (!photo.uri) throw new Error('The camera gave no photo');
    return photo.uri;
  }

  /**
   * Lets the user choose up to `limit` pictures; none chosen gives an empty list. `onNext` hears
   * which one is made smaller now, and of how many.
   */
  async pick(limit: number, onNext?: (n: number, total: number) => void): Promise<Picked> {
    const chosen = this.#onPhone ? await fromGallery(limit) : await chooseFiles({ limit });
    const picked: Picked = { pictures: [], leftOut: Math.max(0, chosen.length - limit) };
    // one by one: a dozen decoded photos at once fill the memory of a small phone
    const wanted = chosen.slice(0, limit);
    for (const [i, file] of wanted.entries()) {
      onNext?.(i + 1, wanted.length);
      try {
        const picture = typeof file === 'string' ? await (await fetch(file)).blob() : file;
        picked.pictures.push(await toJpeg(picture, 100, IMPORT_SIDE));
      } catch {
        picked.leftOut++;
      }
    }
    return picked;
  }
}

async function fromGallery(limit: number): Promise<string[]> {
  const chosen = await unlessCancelled(
    CameraPlugin.chooseFromGallery({
      mediaType: MediaTypeSelection.Photo,
      allowMultipleSelection: limit > 1,
      limit,
      quality: 100,
      targetWidth: IMPORT_SIDE,
      targetHeight: IMPORT_SIDE,
      correctOrientation: true,
    }),
  );
  return (chosen?.results ?? []).map(({ webPath }) => webPath ?? '');
}

/** The plugin's old way: only its photos outlive the end of the app. */
async function takeOnAndroid(options: { quality: number }): Promise<{ uri?: string }> {
  const source = CameraSource.Camera;
  const photo = await CameraPlugin.getPhoto({
    ...options,
    source,
    resultType: CameraResultType.Uri,
  });
  return { uri: photo.path };
}

async function unlessCancelled<T>(step: Promise<T>): Promise<T | undefined> {
  return step.catch((error) => {
    if (isCancelled(error)) return undefined;
    const refused = refusedBy(error);
    throw refused ? new NotAllowed(refused, error) : error;
  });
}

/** What the user has refused, by the plugin's codes or, on its old way, by its words. */
function refusedBy({ code, message = '' }: { code?: unknown; message?: string }) {
  if (code === CameraErrorCode.CameraPermissionDenied || /access to camera/.test(message))
    return 'camera';
  if (code === CameraErrorCode.GalleryPermissionDenied || /access to photos/.test(message))
    return 'photos';
  return undefined;
}

function isCancelled(error?: { code?: unknown; message?: string }): boolean {
  const codes: unknown[] = [
    CameraErrorCode.TakePhotoCancelled,
    CameraErrorCode.ChooseMediaCancelled,
  ];
  // the old way knows no codes
  return codes.includes(error?.code) || error?.message === 'User cancelled photos app';
}

/** The browser's own dialog; on phones and tablets `capture` opens the camera. */
function chooseFiles({ capture = false, limit = 1 }): Promise<File[]> {
  return new Promise((resolve, reject) => {
    if (navigator.userActivation?.isActive === false)
      return reject(new Error('The browser opens its dialog only right after a tap'));
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = 'image/*';
    input.multiple = limit > 1;
    input.hidden = true;
    if (capture) input.capture = 'environment';
    const end = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    input.onchange = input.oncancel = end;
    document.body.append(input);
    input.click();
  });
}
