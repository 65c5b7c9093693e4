import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { DbService } from '../db/db.service';
import { NOWHERE } from '../places/place';
import { ReaderSound } from '../rfid/reader-sound.service';
import { RfidService } from '../rfid/rfid.service';
import { InventoryCount } from './count.service';
import { cutOff } from './marks';
import { corrected, freeTags, marked } from './run';

const INVENTORY = { id: 7, online_id: 7, objekt_id: 1 };
const HOUSE = { ...NOWHERE, objekt_id: 1, geb_id: 2 };

let db: DbService;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  db = TestBed.inject(DbService);
  await insert(db, 'vrk_equipment_inventur', INVENTORY);
  const item = { objekt_id: 1, gebaeude_id: 2, online: 0 };
  await insert(
    db,
    'vrk_equipment',
    ...[1, 2, 3].map((id) => ({ ...item, id, online_id: id, rfid: `E${id}` })),
  );
  const found = { inventur_id: 7, objekt_id: 1, gebaeude_id: 2, vorhanden: 1 };
  await insert(db, 'vrk_equipment_inventur_detail', { ...found, equipment_id: 3 });
});

/** The app after a start. */
async function start(): Promise<InventoryCount> {
  const count = TestBed.runInInjectionContext(() => new InventoryCount());
  await count.open(INVENTORY);
  return count;
}
const state = (count: InventoryCount) => {
  const { items, change } = count.run();
  return { place: count.place(), change, there: items.filter((item) => item.vorhanden).length };
};

it.each([
  ['saved', (count: InventoryCount) => count.saveinventur()],
  ['given up', (count: InventoryCount) => count.giveUp()],
  ['of another place', async (count: InventoryCount) => count.choose(HOUSE)],
])('what was marked outlives the app until it is %s', async (_, settle) => {
  const killed = await start();
  killed.choose(HOUSE);
  await killed.startInventur();
  killed.show(marked(killed.run(), 1, true));
  killed.show(marked(killed.run(), 2, true));
  killed.show(marked(killed.run(), 3, false));
  killed.show(marked(killed.run(), 2, false));

  const again = await start();
  const [there] = again.run().items.filter((item) => item.vorhanden);
  expect([there.id, state(again)]).toEqual([1, { place: HOUSE, change: true, there: 1 }]);
  await again.startInventur();
  expect(state(again).there).toBe(1);
  expect(await cutOff(db)).toBe(7);
  await settle(again);
  expect(await cutOff(db)).toBe(0);
  expect(state(await start())).toEqual({
    place: { ...NOWHERE, objekt_id: 1 },
    change: false,
    there: 0,
  });
});

it('a sound says that a tag has found something, and nothing else does', async () => {
  const played = vi.spyOn(TestBed.inject(ReaderSound), 'play');
  const byHand = await start();
  byHand.choose(HOUSE);
  await byHand.startInventur();
  byHand.show(marked(byHand.run(), 1, true));
  await byHand.giveUp();

  vi.spyOn(TestBed.inject(RfidService), 'userfid').mockReturnValueOnce(true);
  const count = await start();
  count.choose(HOUSE);
  await count.startInventur();
  count.loadRFIDs(['E3', 'FREE']);
  expect(played).not.toHaveBeenCalled();
  count.loadRFIDs(['E2']);
  expect(played).toHaveBeenCalledOnce();

  // the form has given it to an item
  await vi.waitFor(() => expect(freeTags(count.run())).toEqual(['FREE']));
  const item = count.run().items.find(({ id }) => id === 1)!;
  count.show(corrected(count.run(), item, { ...item, rfid: 'FREE' }));
  expect(played).toHaveBeenCalledTimes(2);
});
