import { type BeaconLocation, locationOf, silent, uuidsOf } from './ranging';

const A = '6F2B1C90-3D5E-4A77-9C41-8E0A57D3B216';
const B = '0D7E4A11-52C3-4B0E-8F7D-1A2B3C4D5E6F';

const location = (sort_id: number, sort_uuid: string, sort_major: number, sort_minor: number) =>
  ({ sort_id, sort_uuid, sort_major, sort_minor }) as BeaconLocation;

const LOCATIONS = [
  location(1, '', 0, 0),
  location(2, A, 1, 7),
  location(3, B, 0, 7),
  location(4, A.toLowerCase(), 2, 7),
  location(5, A, 1, 8),
];

it('listens once for each UUID, however it is written', () => {
  expect(uuidsOf(LOCATIONS)).toEqual([A, B]);
});

it.each<[string, Parameters<typeof locationOf>[1], number | undefined]>([
  ['the first of two that differ in major', { uuid: A, major: 1, minor: 7 }, 2],
  ['the second, stored in small letters', { uuid: A, major: 2, minor: 7 }, 4],
  ['the first where no major fits', { uuid: A, major: 9, minor: 7 }, 2],
  ['one reported in small letters', { uuid: B.toLowerCase(), major: 5, minor: 7 }, 3],
  ['none with another minor', { uuid: B, major: 0, minor: 8 }, undefined],
])('finds %s', (_, beacon, id) => {
  expect(locationOf(LOCATIONS, beacon)?.sort_id).toBe(id);
});

it('drops a location after more than five seconds of silence', () => {
  const heard = new Map([1000, 999, 6000].map((time, id) => [id, { time }]));
  expect(silent(heard, 6000, 1000)).toEqual([1]);
  // the device let the app sleep since then
  expect(silent(heard, 60_000, 1000)).toEqual([1]);
});
