import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { IconBadge } from '../../platform/badge';
import { Beacons } from '../../platform/beacons';
import { Notifications } from '../../platform/notifications';
import { Sounds } from '../../platform/sounds';
import { BackgroundService } from '../background/background.service';
import { DbService } from '../db/db.service';
import { qb } from '../db/statements';
import { ModuleStart } from '../start/module-start.service';
import { BeaconsService } from './beacons.service';
import { NearbyActivities } from './nearby-activities.service';

/** Two locations of the portfolio: with two activities that are due, and with a tour. */
const [GYM, KITCHEN] = [11, 10];
const UUID = '6F2B1C90-3D5E-4A77-9C41-8E0A57D3B216';

let server: TrialServer;
let beacons: BeaconsService;
/** What the device was told to do, in order. */
let told: string[];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  server = await signedIn();
  told = [];
  const tell = (what: string) => async (value: unknown) => void told.push(`${what} ${value}`);
  vi.spyOn(TestBed.inject(IconBadge), 'set').mockImplementation(tell('badge'));
  vi.spyOn(TestBed.inject(Sounds), 'play').mockImplementation(tell('sound'));
  const notifications = TestBed.inject(Notifications);
  vi.spyOn(notifications, 'post').mockImplementation(tell('post'));
  vi.spyOn(notifications, 'withdraw').mockImplementation(tell('withdraw'));
  vi.spyOn(TestBed.inject(Beacons), 'stayAwake').mockImplementation(async (notice) => {
    told.push(notice ? 'awake' : 'asleep');
  });
  await insert(
    TestBed.inject(DbService),
    'vrk_standorte',
    ...[GYM, KITCHEN].map((id) => ({
      sort_id: id,
      sort_uuid: UUID,
      sort_major: 1,
      sort_minor: id,
    })),
  );
  beacons = TestBed.inject(BeaconsService);
  await TestBed.inject(ModuleStart).start();
  await vi.waitFor(() => expect(beacons.BeaconsArray()).toHaveLength(2));
});
afterEach(async () => {
  beacons.clearBeaconsTimer();
  vi.useRealTimers();
  vi.restoreAllMocks();
  await server.close();
});

function hear(...minors: number[]): void {
  const detail = minors.map((minor) => ({ uuid: UUID, major: 1, minor }));
  window.dispatchEvent(new CustomEvent('beacons', { detail }));
}

const lookups = () => server.calls.filter(({ call }) => call === 'checkAKTstandort').length;

it('tells of activities nearby, once, and takes it back when the beacon falls silent', async () => {
  const background = vi.spyOn(TestBed.inject(BackgroundService), 'appinBackground', 'get');
  const activity = { akt_status: 1, akt_name: 'hier' };
  await insert(
    TestBed.inject(DbService),
    'vrk_aktivitaeten',
    { ...activity, akt_id: 5, sort_id: GYM },
    { ...activity, akt_id: 6, sort_id: KITCHEN },
    { ...activity, akt_id: 7, sort_id: GYM, akt_status: 2 },
  );
  told = [];
  hear(GYM, 99);
  expect(beacons.ActiveSortIds()).toEqual([GYM]);
  // two of the server, and one on the device
  await vi.waitFor(() => expect(told).toEqual(['sound ton2', 'badge 3']));
  expect(beacons.totalakts()).toBe(3);

  background.mockReturnValue(true);
  for (let i = 0; i < 3; i++) {
    vi.advanceTimersByTime(4000);
    hear(GYM);
  }
  await vi.waitFor(() => expect(told).toContain('post 1'));
  expect(lookups()).toBe(1);

  vi.advanceTimersByTime(10_000);
  expect([beacons.ActiveSortIds(), beacons.totalakts()]).toEqual([[], 0]);
  await vi.waitFor(() => expect(told.at(-1)).toBe('withdraw 1'));
  expect(told.filter((each) => each === 'post 1')).toHaveLength(1);
  expect(told).toContain('badge 0');
});

it('ignores the reply for a location that is out of range by now', async () => {
  server.fail('checkAKTstandort', { kind: 'slow', ms: 300 });
  hear(GYM);
  // the question goes out right after the test of the connection
  await vi.waitFor(() => expect(server.calls.at(-1)?.call).toBe('testConnection'));
  vi.advanceTimersByTime(10_000);
  hear(KITCHEN);
  await vi.waitFor(() => expect(beacons.totalakts()).toBe(1));
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect([beacons.ActiveSortIds(), beacons.totalakts()]).toEqual([[KITCHEN], 1]);
});

it('asks again when the server could not be reached, and says so meanwhile', async () => {
  server.fail('testConnection', { kind: 'cutReply' });
  hear(GYM);
  await vi.waitFor(() => expect(beacons.unanswered()).toBe(true));
  expect(lookups()).toBe(0);
  for (let i = 0; i < 9; i++) {
    vi.advanceTimersByTime(4000);
    hear(GYM);
  }
  await vi.waitFor(() => expect(beacons.totalakts()).toBe(2));
  expect([beacons.unanswered(), lookups()]).toEqual([false, 1]);
});

it('what has gone up is nothing to do nearby any more, also without an answer of the server', async () => {
  const [db, nearby] = [TestBed.inject(DbService), TestBed.inject(NearbyActivities)];
  hear(GYM, KITCHEN);
  await vi.waitFor(() => expect(beacons.totalakts()).toBe(3));
  const [{ id }] = nearby.MeldungListe();
  const [{ detail }] = nearby.MeldungListeRMA();
  const open = { akt_status: 1, sort_id: GYM };
  await insert(db, 'vrk_aktivitaeten', ...[id, ...detail].map((akt_id) => ({ ...open, akt_id })));
  await nearby.checkLokal();
  expect(beacons.totalakts()).toBe(2 + detail.length);

  // one of them stays
  await db.query(qb.deleteFrom('vrk_aktivitaeten').where('akt_id', '<>', id));
  server.fail('testConnection', { kind: 'cutReply' }, 4);
  await beacons.askAgain([id, ...detail]);
  expect(beacons.totalakts()).toBe(2);
  await db.query(qb.deleteFrom('vrk_aktivitaeten'));
  await beacons.askAgain([id]);
  expect(beacons.totalakts()).toBe(1);
});

it('rests while hidden if the user wants that, and else keeps the app awake for it', async () => {
  const background = TestBed.inject(BackgroundService);
  const hidden = vi.spyOn(document, 'hidden', 'get');
  const hide = async (value: boolean) => {
    hidden.mockReturnValue(value);
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.waitFor(() => expect(background.hidden).toBe(value));
  };
  const lastWord = () => told.filter((each) => each.startsWith('a')).at(-1);
  await vi.waitFor(() => expect(told).toContain('awake'));

  await background.enablingbg(false);
  await vi.waitFor(() => expect(told).toContain('asleep'));
  await hide(true);
  hear(GYM);
  expect(beacons.ActiveSortIds()).toEqual([]);
  await hide(false);
  hear(GYM);
  expect(beacons.ActiveSortIds()).toEqual([GYM]);

  await background.enablingbg(true);
  await vi.waitFor(() => expect(lastWord()).toBe('awake'));
  await hide(true);
  hear(KITCHEN);
  expect(beacons.ActiveSortIds()).toEqual([GYM, KITCHEN]);
  // what replaces the account may end behind a locked screen, where nothing could wake the app again
  told = [];
  await beacons.restWhile(async () => undefined);
  expect(told).not.toContain('asleep');
});

it('rests in the background where that is wanted, and while the account is replaced', async () => {
  beacons.beaconsControl(true);
  hear(GYM);
  expect(beacons.ActiveSortIds()).toEqual([]);
  beacons.beaconsControl(false);
  hear(GYM);
  expect(beacons.ActiveSortIds()).toEqual([GYM]);

  const work = beacons.restWhile(async () => {
    hear(KITCHEN);
    expect([beacons.BeaconsArray(), beacons.ActiveSortIds()]).toEqual([[], []]);
    throw new Error('no network');
  });
  await expect(work).rejects.toThrow('no network');
  hear(KITCHEN);
  expect(beacons.ActiveSortIds()).toEqual([KITCHEN]);
});
