/*
 * Checks the list of faults on the device: which of them a calling page gets, in what order, and
 * how the place of each is named. `listedFaults` takes the way of a real call, from the
 * handed-over parameters through `stoCaller` to the condition for `localFaults`. No translations
 * are loaded, so labels appear as their keys.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';

import { testDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { type FaultInfo, ParametersService } from '../../../services/state/parameters.service';
import { localFaults, stoCaller } from './sto-list-data';

/**
 * A call from room 7 of object 1; the tests lay a quick check or an activity over it.
 */
const start: FaultInfo = {
  stoid: 0,
  typ: 'Raum',
  mstname: 'Flur',
  selectedItem: 7,
  selectedObjekt_id: 1,
  ref_id: 0,
  akt_id: 0,
  quest_id: 0,
  beschreibung: '',
};

/**
 * Returns the titles for one call. Without `faults` there is no condition and the list holds all
 * faults.
 */
async function listedFaults(faults?: FaultInfo): Promise<string[]> {
  const navParams = new ParametersService();
  navParams.setParams({ faults });
  // The parameters have to outlast this turn, since a page reads them only some time after they
  // were set.
  await Promise.resolve();
  const rows = await localFaults(db, TestBed.inject(TranslateService), stoCaller(navParams)?.where);
  // the next page that is opened is none of that page's
  expect(stoCaller(navParams)).toBeUndefined();
  return rows.map(({ title }) => title);
}

let db: ReturnType<typeof testDatabase>;
beforeEach(async () => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  db = testDatabase();
  // 'a' and 'b' share room and deadline and are inserted in reverse, so only sorting by more than
  // the deadline puts 'a' first.
  const fault = { objekt_id: 1, raum_id: 7, datum: '2027-02-01 08:00:00' };
  await insert(
    db,
    'vrk_stoerung',
    { ...fault, beschreibung: 'b' },
    { ...fault, beschreibung: 'a', akt_id: 3 },
    {
      ...fault,
      beschreibung: 'first',
      datum: '2026-12-31 23:00:00',
      raum_id: 8,
      online_id: 9,
      nr: 26,
    },
    { ...fault, beschreibung: 'check', datum: '2027-02-01 09:00:00', ref_id: 5, online_id: 8 },
    { ...fault, beschreibung: 'both', datum: '2027-10-01 08:00:00', ref_id: 5, akt_id: 3 },
  );
});

// 'first' is due in December 2026 and leads; its number stands before the text.
it('lists all faults by their deadlines, though their object has left the device', async () => {
  expect(await listedFaults()).toEqual(['26 - first', 'a', 'b', 'check', 'both']);
});

// 'first' is in room 8 and drops out each time. An id of 0 sets no condition, so the register also
// sees faults from checks and activities.
it.each([
  ['a register', {}, ['a', 'b', 'check', 'both']],
  ['a quick check', { ref_id: 5 }, ['check', 'both']],
  ['an activity', { akt_id: 3 }, ['a', 'both']],
])('lists what %s wants to see of a room', async (_, found, titles) => {
  expect(await listedFaults({ ...start, ...found })).toEqual(titles);
});

it.each([
  ['building – Altbau', { geb_id: 3 }],
  ['building – Altbau › Flur', { geb_id: 3, raum_id: 7 }],
  // the floor knows the building
  ['room – Altbau › Flur', { raum_id: 5 }],
  ['room – Altbau › Keller', { raum_id: 6 }],
  ['room – Flur', { raum_id: 7 }],
  ['unit – Neubau › Kessel', { anlage_id: 3 }],
  ['unit – Altbau › Brenner', { anlage_id: 4 }],
  ['unit – Neubau › –', { anlage_id: 5 }],
  ['unit', { anlage_id: 6 }],
  ['unit', { anlage_id: 99 }],
  ['component – Neubau › Kessel › Pumpe', { teil_id: 3 }],
  ['component – Ventil', { teil_id: 4 }],
  ['object', {}],
])('names what a fault is on as far as the device knows it: %s', async (expected, place) => {
  await insert(
    db,
    'vrk_raumbuch_gebaeude',
    { id: 3, bezeichnung: 'Altbau' },
    { id: 4, bezeichnung: 'Neubau' },
  );
  // Room 5 names building 4, but its floor 2 is in building 3, and the floor wins: Altbau. Floor
  // 99 is unknown, so room 6 falls back on its own building.
  await insert(
    db,
    'vrk_raumbuch',
    { id: 2, bezeichnung: 'EG', gebaeude: 3 },
    { id: 5, bezeichnung: 'Flur', geschoss: 2, gebaeude: 4 },
    // its floor is newer than the device
    { id: 6, bezeichnung: 'Keller', geschoss: 99, gebaeude: 3 },
    { id: 7, bezeichnung: 'Flur' },
  );
  // Installation 3 has a building of its own, which goes before that of its room. Installation 4
  // has none and gets Altbau through room 5. A missing name becomes a dash only where a building
  // is known.
  await insert(
    db,
    'vrk_anlagen',
    { id: 3, name: 'Kessel', geb_id: 4, raum_id: 5 },
    { id: 4, name: 'Brenner', raum_id: 5 },
    { id: 5, name: '', geb_id: 4 },
    { id: 6, name: '' },
  );
  // 'Pumpe' gets its building through installation 3. The installation of 'Ventil' is unknown,
  // which leaves its own name.
  await insert(
    db,
    'vrk_anlagen_teile',
    { id: 3, bezeichnung: 'Pumpe', anlage_id: 3 },
    { id: 4, bezeichnung: 'Ventil', anlage_id: 99 },
  );
  await insert(db, 'vrk_stoerung', { datum: '2026-01-01', objekt_id: 3, ...place });
  // The new fault has the earliest deadline of all, so it is the first row despite those from
  // `beforeEach`.
  const [{ lines }] = await localFaults(db, TestBed.inject(TranslateService));
  const text = lines.at(-1)!.text!.replaceAll('\u00a0', ' ');
  // The label is an untranslated key, of which the part behind the last dot is compared. Names
  // with a dot would break this.
  expect(text.split('.').at(-1)).toBe(expected);
});
