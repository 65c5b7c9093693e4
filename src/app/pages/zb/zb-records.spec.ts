import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insertQuickCheck } from '../../../testing/quick-check';
import { insert } from '../../../testing/rows';
import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { ElementWalk } from '../../services/evaluation/element-walk';
import { Walk } from '../../services/evaluation/walk';
import { assessmentCheck, loadZB } from './zb-check';
import { ZbRecords } from './zb-records';

it('counts what was found at an installation, whose photos go by the id that the server knows', async () => {
  TestBed.configureTestingModule({
    providers: [
      ElementWalk,
      { provide: Walk, useExisting: ElementWalk },
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideTranslateService(),
      ZbRecords,
    ],
  });
  const db = TestBed.inject(DbService);
  await insertQuickCheck(db);
  const place = { objekt_id: 3, anlage_id: 70 };
  await insert(db, 'vrk_anlagen', { id: 70, objekt_id: 3, online_id: 9, bilder: 2, name: 'Lift' });
  await insert(db, 'vrk_zustandsbewertung', {
    zb_id: 5,
    objekt_id: 3,
    zb_typ: 'anlage',
    elemente: '[70]',
  });
  const measure = { ...place, aid: 5, mn_art: 'zb' };
  await insert(db, 'vrk_massnahmen', { ...measure, stufe: 30 }, { ...measure, stufe: 31 });
  await insert(db, 'vrk_mangel', { ...place, zb_id: 5 }, { zb_id: 5, objekt_id: 3, anlage_id: 1 });

  const walk = TestBed.inject(ElementWalk);
  const texts = { nobuilding: '', nocategory: '' };
  await walk.open(assessmentCheck((await loadZB(db, 5))!, texts, () => 30));
  await walk.fragenladen(walk.itemList().find(({ name }) => name === 'Lift')!);
  const records = TestBed.inject(ZbRecords);
  await records.count();
  expect([records.itemMn(), records.mangelCount(), records.anlagebilder()]).toEqual([1, 1, 2]);

  const dialog = vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockResolvedValue(undefined);
  await records.photoModal();
  expect(dialog.mock.calls[0][1]).toEqual({
    pfad: 'anlagen',
    id: 70,
    onlineid: 9,
    objekt_id: 3,
    max: 4,
  });
});
