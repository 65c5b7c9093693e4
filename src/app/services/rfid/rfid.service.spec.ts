/*
 * Checks how RfidService gathers tags and when it connects, streams and disconnects. The reader's
 * tell is mocked and writes each order into told, raised events stand for what the reader hears,
 * and fake timers move the gathering time by hand.
 */
import { createEnvironmentInjector, EnvironmentInjector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { RfidReader } from '../../platform/rfid-reader';
import { raise } from '../../platform/rfid-stand-in';
import { Store } from '../../platform/store';
import { RfidService } from './rfid.service';

let rfid: RfidService;
/** What the reader was told, in this order. */
let told: string[];
let read: (readonly string[])[];

beforeEach(async () => {
  vi.useFakeTimers();
  const store = TestBed.inject(Store);
  await store.set('rfidstandin', '1');
  await store.set('userfid', '1');
  told = [];
  read = [];
  // The service sends both 'connect' and 'disconnect' under the order 'connect', so for that order
  // the value is noted.
  vi.spyOn(TestBed.inject(RfidReader), 'tell').mockImplementation(async (order, value) => {
    told.push(order === 'connect' ? value : order);
  });
  rfid = TestBed.inject(RfidService);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A page that needs the reader. */
function openPage(): { destroy(): void } {
  // A child injector has its own DestroyRef, so destroying it ends the subscription as leaving a
  // page does.
  const page = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
  page.runInContext(() => rfid.usedBy((tags) => read.push(tags)));
  return page;
}

const hear = (event: unknown) => raise('streamevent', { event });

it('hands on what was read a few times a second, each tag once, and to later pages too', () => {
  openPage();
  for (const event of ['e2a,E2B', 1, '1', undefined, 'E2A,,E2B', 'A'.repeat(26), 'B'.repeat(25)]) {
    hear(event);
  }
  // This is the empty list that the BehaviorSubject starts with. The tags come 200 ms after the
  // first valid one, in capitals; empty parts and the one with 26 characters are dropped, 25 still
  // pass.
  expect(read).toEqual([[]]);
  vi.advanceTimersByTime(200);
  expect(read).toEqual([[], ['E2A', 'E2B', 'B'.repeat(25)]]);

  hear('E2A');
  vi.advanceTimersByTime(200);
  openPage();
  expect(read.slice(2)).toEqual([['E2A'], ['E2A']]);
});

it('stays connected while one page follows another, without the stream of the first', async () => {
  const first = openPage();
  await vi.advanceTimersByTimeAsync(0);
  await rfid.startStream();
  const second = openPage();
  first.destroy();
  await vi.advanceTimersByTimeAsync(0);
  // The second page counts before the first one goes, so the count falls from 2 to 1: the stream
  // stops, but no 'disconnect' follows.
  expect(told).toEqual(['startlistener', 'connect', 'startStream', 'stopStream']);
  second.destroy();
  await vi.advanceTimersByTimeAsync(0);
  expect(told.slice(4)).toEqual(['disconnect']);

  openPage().destroy(); // left before the reader has answered
  await vi.advanceTimersByTimeAsync(0);
  // The count is 0 again when 'startlistener' answers, so 'connect' is not sent.
  expect(told.slice(5)).toEqual(['startlistener', 'disconnect']);
});

it('leaves the reader alone where the user has none', async () => {
  await TestBed.inject(Store).set('userfid', '0');
  openPage();
  hear('E2A');
  vi.advanceTimersByTime(200);
  // usedBy returns before it subscribes, so not even the empty first list arrives.
  expect([told, read]).toEqual([[], []]);
});

it('takes a name that the reader says', () => {
  raise('devicenotification', { device: 'Nordic 7' });
  raise('devicenotification', { device: '' });
  expect(rfid.devicename()).toBe('Nordic 7');
});
