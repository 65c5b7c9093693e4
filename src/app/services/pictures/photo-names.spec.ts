import { cameraName, fileName, inSlots } from './photo-names';

it('gives photos the names that the cameras of their devices would', () => {
  vi.useFakeTimers({ now: new Date(2018, 1, 20, 8, 40, 37) });
  expect(cameraName('android', 12)).toBe('IMG_20180220_084037.jpg');
  expect([cameraName('ios', 12), cameraName('web', 1)]).toEqual(['IMG_0012.JPG', 'IMG_0001.JPG']);
  vi.useRealTimers();
});

it('finds the newest photo of each slot by its name', () => {
  const names = [fileName('3', 1000), fileName('3', 2000, 0), fileName('', 4000), '4.jpg'];
  const slots = inSlots(names.map((fname) => ({ pfad: '', fname })));
  expect(slots.map(({ picture }) => picture?.fname)).toEqual([
    undefined,
    undefined,
    '3-20000.jpg',
    undefined,
    undefined,
  ]);
});
