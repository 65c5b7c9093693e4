import type { CodeFormat } from './scanner';

const FORMATS = [
  'QR_CODE',
  'DATA_MATRIX',
  'UPC_A',
  'UPC_E',
  'EAN_8',
  'EAN_13',
  'CODE_39',
  'CODE_93',
  'CODE_128',
  'ITF',
  'AZTEC',
  'PDF_417',
] as const;

/** Between two looks, so that the rest of the app keeps moving. */
const PAUSE = 100;

/** Shows what the camera sees, until `end`; fails where there is none, or none for this app. */
export async function openCamera(
  video: HTMLVideoElement,
  side: 'environment' | 'user',
  end: AbortSignal,
): Promise<MediaStreamTrack> {
  const stream = await navigator.mediaDevices.getUserMedia({
    video: { facingMode: side, width: { ideal: 1280 } },
  });
  const [track] = stream.getVideoTracks();
  if (end.aborted) track.stop();
  end.addEventListener('abort', () => track.stop());
  video.srcObject = stream;
  await video.play();
  return track;
}

/** The first code in the picture; nothing once it has ended. */
export async function readCode(
  video: HTMLVideoElement,
  format: CodeFormat | undefined,
  end: AbortSignal,
): Promise<string | undefined> {
  const [{ Html5QrcodeShim: Decoder }, { BaseLoggger: Logger, Html5QrcodeSupportedFormats }] =
    await Promise.all([import('html5-qrcode/esm/code-decoder'), import('html5-qrcode/esm/core')]);
  const formats = format ? [format] : FORMATS;
  const wanted = formats.map((name) => Html5QrcodeSupportedFormats[name]);
  const decoder = new Decoder(wanted, true, false, new Logger(false));

  const picture = document.createElement('canvas');
  const context = picture.getContext('2d', { willReadFrequently: true });
  while (!end.aborted) {
    if (video.videoWidth) {
      picture.width = video.videoWidth;
      picture.height = video.videoHeight;
      context?.drawImage(video, 0, 0);
      const { text } = await decoder.decodeAsync(picture).catch(() => ({ text: '' }));
      if (text && !end.aborted) return text;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
  return undefined;
}
