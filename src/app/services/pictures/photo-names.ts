import type { DeviceKind } from '../../platform/device';
import { getlocalDate } from '../formats/dates';
import type { Picture } from './queue';

/** Installations and components can have five photos with a meaning instead of a plain list. */
const SLOTS = [
  { id: '1', titel: 'MODALS.camera.unitphoto', nr: '' },
  { id: '2', titel: 'MODALS.camera.frontphoto', nr: '' },
  { id: '3', titel: 'MODALS.camera.typphoto', nr: '' },
  { id: '4', titel: 'MODALS.camera.extraphoto', nr: '1' },
  { id: '5', titel: 'MODALS.camera.extraphoto', nr: '2' },
];

/** The slots with the pictures whose names begin with their ids; the newest one counts. */
export function inSlots(pictures: readonly Picture[]) {
  return SLOTS.map((slot) => ({
    ...slot,
    picture: pictures.findLast(({ fname }) => fname?.split('-')[0] === slot.id),
  }));
}

/** `time` in milliseconds and `nr` among the pictures that came at once make it unique. */
export function fileName(slot: string, time: number, nr: number | '' = ''): string {
  return `${slot && `${slot}-`}${time}${nr}.jpg`;
}

/** What the device's own camera would call the photo taken now, the `n`th one of this visit. */
export function cameraName(device: DeviceKind, n: number): string {
  if (device !== 'android') return `IMG_${String(n).padStart(4, '0')}.JPG`;
  const [day, time] = getlocalDate().replace(/[-:]/g, '').split(/[T.]/);
  return `IMG_${day}_${time}.jpg`;
}
