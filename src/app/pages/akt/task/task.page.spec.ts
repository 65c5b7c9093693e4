import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { insert } from '../../../../testing/rows';
import { provideScanner } from '../../../../testing/scanner';
import { DbService } from '../../../services/db/db.service';
import { noteOpened } from '../../../services/elements/opened';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { AktEditPage } from './task.page';

it('confirms the element that the user was asked about, though he has tapped the next one', async () => {
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideRouter([]),
      provideScanner(),
      provideTranslateService(),
    ],
  });
  // only a browser knows how wide it is, and can scroll
  TestBed.overrideComponent(AktEditPage, { set: { template: '', imports: [] } });
  const db = TestBed.inject(DbService);
  const fragen = [11, 12].map((id) => ({ id, name: `F${id}`, ref: 3, typ: 'text' }));
  const secuency = [5, 6].map((rid) => ({ rid, typ: 'anlage', name: `Kessel ${rid}` }));
  await insert(db, 'vrk_categories', { id: 3, level: 3, ref: 2 }, { id: 2, level: 2 });
  await insert(db, 'vrk_aktivitaeten', { akt_id: 1 });
  await insert(db, 'vrk_tx', {
    tx_id: 40,
    akt_id: 1,
    tx_data: JSON.stringify({ secuency, objekte: [] }),
    tx_catfirst: JSON.stringify([
      { id: 2, level: 2 },
      { id: 3, level: 3, fragen },
    ]),
  });
  await noteOpened(db, 'akt', 1);
  const fixture = TestBed.createComponent(AktEditPage);
  fixture.autoDetectChanges();
  const page = fixture.componentInstance;
  Object.assign(page, { pane: () => ({ toTop: () => undefined }) });
  const store = page['store'];
  await vi.waitFor(() => expect(store.answers()).toHaveLength(2));
  await fixture.whenStable();

  // something else is being stored
  let end = () => {};
  const held = new Promise<void>((resolve) => (end = resolve));
  const other = db.transaction(() => held);
  let agree = (_yes: boolean) => {};
  const asked = new Promise<boolean>((resolve) => (agree = resolve));
  const confirm = vi.spyOn(TestBed.inject(OverlaysService), 'confirm').mockReturnValue(asked);
  store.answers()[0].spez.value = 'läuft';
  const step = page['step'](() => store.show(store.task()!.secuency[1]));
  page['bestaetigen']();
  await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
  end();
  await other;
  // long enough to go on
  await new Promise((resolve) => setTimeout(resolve, 100));
  agree(true);
  await step;
  await vi.waitFor(() => expect(store.loading()).toBe(false));

  const { rows } = await db.query({
    sql: 'SELECT DISTINCT anlage_id FROM vrk_tx_questions WHERE txq_bt = 1',
    parameters: [],
  });
  expect([rows, store.element()?.rid]).toEqual([[{ anlage_id: 5 }], 6]);
});
