import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { insert } from '../../../../testing/rows';
import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { BuildingList } from './building-list.service';
import { ListFilterComponent } from './list-filter.component';

/** Object 1 has no buildings yet, object 2 has two. */
it.each([
  ['asks for one after the choice of none where only buildings are listed', 2, '', true],
  ['asks for one after the choice of none before there was any', 1, 'nowhere', true],
  ['asks for none where things can be in none', 2, 'nowhere', false],
])('what is new %s', async (_, objekt_id, nowhere, asks) => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService(), BuildingList],
  });
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_objekte', { id: 1, in_bearbeitung: 1 }, { id: 2, in_bearbeitung: 1 });
  const building = (id: number, objekt_id: number) => ({ id, objekt_id });
  await insert(db, 'vrk_raumbuch_gebaeude', building(20, 2), building(21, 2));
  const list = TestBed.inject<BuildingList<{ etagen: [] }>>(BuildingList);
  await list.start({ root: '', read: async () => ({ etagen: [] }), categorized: () => [] });
  await list.chooseObjekt(objekt_id);
  const fixture = TestBed.createComponent(ListFilterComponent);
  fixture.componentRef.setInput('nowhere', nowhere);
  await fixture.whenStable();

  const [, field] = fixture.debugElement.queryAll(By.css('choice-field'));
  field.triggerEventHandler('chosen', 0);
  await fixture.whenStable();
  await insert(db, 'vrk_raumbuch_gebaeude', building(10, 1), building(11, 1));
  await list.load();
  const dialog = vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockResolvedValue(undefined);
  await list.whereNew();
  expect(dialog).toHaveBeenCalledTimes(asks ? 1 : 0);
});
