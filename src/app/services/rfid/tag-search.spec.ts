/*
 * Checks how read tags turn into a list of equipment and free tags: first the merging alone, then
 * TagSearch with the device's database and a trial server whose calls are counted and can be made
 * slow or fail. loadRFIDs doesn't wait for its lookups, so the tests poll the list until the
 * answer is there.
 */
import { TestBed } from '@angular/core/testing';

import type { TrialServer } from '../../../../server/server';
import { insert } from '../../../testing/rows';
import { signedIn } from '../../../testing/server';
import { DbService } from '../db/db.service';
import { OverlaysService } from '../screen/overlays.service';
import { RfidService } from './rfid.service';
import { TagSearch } from './tag-search';
import { mergedTags, type Tagged } from './tagged';

const item = (rfid: string, bezeichnung: string): Tagged => ({ rfid, bezeichnung, barcode: '' });
const free = (rfid: string): Tagged => ({ rfid, bezeichnung: '', barcode: '', free: true });

// Each row gives the name, what is listed, the tags asked, what was found and the list expected.
// In the first, B was found and comes first, then A is added as free.
it.each<[string, Tagged[], string[], Tagged[], Tagged[]]>([
  [
    'what was found before what is free',
    [],
    ['A', 'B'],
    [item('B', 'b')],
    [item('B', 'b'), free('A')],
  ],
  ['the first of two with one tag', [], ['A'], [item('A', '1'), item('A', '2')], [item('A', '1')]],
  ['what is listed as it was', [free('A')], ['A'], [item('A', 'a')], [free('A')]],
  ['nothing for no answer', [item('A', 'a')], [], [], [item('A', 'a')]],
])('lists %s', (_, listed, asked, found, now) => {
  expect(mergedTags(listed, asked, found)).toEqual(now);
});

describe('on a device', () => {
  let server: TrialServer;
  let search: TagSearch;
  let told: string[];

  beforeEach(async () => {
    // TagSearch isn't provided in root, so it is named here, and before the first inject, after
    // which TestBed can't be configured any more.
    TestBed.configureTestingModule({ providers: [TagSearch] });
    server = await signedIn();
    search = TestBed.inject(TagSearch);
    told = [];
    vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
      told.push(text);
    });
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    await server.close();
  });

  const asked = () => server.calls.filter(({ call }) => call === 'loadRFIDEq').length;
  const listed = () => search.equipments().map(({ rfid }) => rfid);
  const tagOf = (name: string) =>
    server.rows('vrk_equipment').find(({ bezeichnung }) => bezeichnung === name)!.rfid!;

  it('judges no tag that was read while the server was asked', async () => {
    const [beamer, mower] = [tagOf('Beamer'), tagOf('Rasenmäher')];
    server.fail('loadRFIDEq', { kind: 'slow', ms: 100 });
    search.loadRFIDs([beamer, 'E2FREE']);
    // The first question is still open, so the mower's tag only joins the waiting ones. It must
    // not be listed as free by an answer that was never asked about it; the loop asks for it next,
    // which makes two calls for three loads.
    search.loadRFIDs([mower, beamer]);
    search.loadRFIDs([mower]);
    await vi.waitFor(() => expect(listed()).toEqual([beamer, 'E2FREE', mower]));
    expect(search.equipments()[2]).toMatchObject({ bezeichnung: 'Rasenmäher' });
    expect(TestBed.inject(RfidService).freeRFIDs()).toEqual(['E2FREE']);
    expect(asked()).toBe(2);
  });

  it('knows a tag that was given to an item here and that the server has not heard of', async () => {
    await insert(TestBed.inject(DbService), 'vrk_equipment', { id: 7, rfid: 'E2NEW' });
    search.loadRFIDs(['E2NEW', 'E2FREE', tagOf('Beamer')]);
    // What the device finds is listed before the server is asked, then what the server finds, and
    // the tag without an item last.
    await vi.waitFor(() => expect(listed()).toEqual(['E2NEW', tagOf('Beamer'), 'E2FREE']));
    expect(TestBed.inject(RfidService).freeRFIDs()).toEqual(['E2FREE']);
  });

  it('lists what is here without a connection, tells that once, and asks again for the rest', async () => {
    // Only the date is faked, which the pause after a failure is measured by; real timers still
    // drive the polling.
    vi.useFakeTimers({ toFake: ['Date'] });
    await insert(TestBed.inject(DbService), 'vrk_equipment', { id: 7, rfid: 'E2HERE' });
    server.fail('loadRFIDEq', { kind: 'errorBefore' }, 2);
    search.loadRFIDs(['E2A', 'E2HERE']);
    await vi.waitFor(() => expect(search.requestonlinefail()).toBe(true));
    expect(listed()).toEqual(['E2HERE']);
    // Within the 5000 ms pause the tag is only kept waiting, so the count of calls stays at 1.
    search.loadRFIDs(['E2B']);
    expect(asked()).toBe(1);

    vi.setSystemTime(Date.now() + 6000);
    // E2B is no longer new, but each load also tries the waiting tags again. 6000 ms later the
    // pause is over, and the second planned failure comes.
    search.loadRFIDs(['E2B']);
    await vi.waitFor(() => expect(asked()).toBe(2));
    await vi.waitFor(() => {
      // The second failure began another pause, so every round moves the clock past it until a
      // question succeeds.
      vi.setSystemTime(Date.now() + 6000);
      search.loadRFIDs(['E2B']);
      expect(listed()).toEqual(['E2HERE', 'E2A', 'E2B']);
    });
    // The second failure gave no alert because requestonlinefail was still set; the success then
    // cleared it.
    expect([told.length, search.requestonlinefail()]).toEqual([1, false]);
    vi.useRealTimers();
  });

  it('asks the stock on the device alone, and takes what a form has stored', async () => {
    const db = TestBed.inject(DbService);
    await insert(db, 'vrk_equipment', { id: 7, online: 0, rfid: 'E2A', bezeichnung: 'Leiter' });
    search.loadRFIDs(['E2A', 'E2B']);
    await vi.waitFor(() => expect(listed()).toEqual(['E2A', 'E2B']));
    expect(server.calls.some(({ call }) => call === 'loadRFIDEq')).toBe(false);

    // The form hands back a tag, but during looks up the stored row: without one the entry stays
    // free, and with row 8 it is replaced in its place.
    const form = async () => ({ rfid: 'E2B' });
    await search.during(form); // left without saving
    expect(search.equipments()[1].free).toBe(true);
    await insert(db, 'vrk_equipment', { id: 8, online: 0, rfid: 'E2B', bezeichnung: 'Bohrer' });
    await search.during(form);
    expect(search.equipments()[1]).toMatchObject({ bezeichnung: 'Bohrer', id: 8 });
  });
});
