import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DbService } from '../../../services/db/db.service';
import { FoundLists } from './found-lists.service';
import { TaskStore } from './task.store';

it('a fault of equipment is one of its object, and says what it is about', async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideRouter([]), TaskStore, FoundLists],
  });
  const db = TestBed.inject(DbService);
  const secuency = [
    { rid: 7, typ: 'equipment', name: 'Leiter' },
    { rid: 5, typ: 'anlage', name: 'Kessel' },
  ];
  const objekte = [
    { id: 4, level: 1, kurzname: 'Schule' },
    { id: 7, level: 2, ref: 4, name: 'Leiter' },
  ];
  await insert(db, 'vrk_anlagen', { id: 5, objekt_id: 4 });
  await insert(db, 'vrk_aktivitaeten', { akt_id: 1 });
  await insert(db, 'vrk_tx', {
    tx_id: 40,
    akt_id: 1,
    tx_data: JSON.stringify({ secuency, objekte }),
    tx_catfirst: '[]',
  });
  const [store, lists] = [TestBed.inject(TaskStore), TestBed.inject(FoundLists)];
  await store.open(1);
  const infos = [];
  for (const element of store.task()!.secuency) {
    await store.show(element);
    await lists.count();
    infos.push(lists.faultInfo(0));
  }
  expect(infos).toMatchObject([
    { typ: 'Objekt', selectedItem: 4, selectedObjekt_id: 4, beschreibung: 'Leiter: ' },
    { typ: 'Anlage', selectedItem: 5, selectedObjekt_id: 4, beschreibung: '' },
  ]);
});
