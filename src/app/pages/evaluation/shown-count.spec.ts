import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insertQuickCheck, QC } from '../../../testing/quick-check';
import { insert } from '../../../testing/rows';
import { DialogService } from '../../components/dialog/dialog.service';
import { DbService } from '../../services/db/db.service';
import { makeAnswers } from '../../services/evaluation/answers/answers';
import { ElementWalk } from '../../services/evaluation/walk/element-walk';
import { Walk } from '../../services/evaluation/walk/walk';
import { SharedService } from '../../services/state/shared.service';
import { loadQC, specialCheck } from '../qc/qc-check';
import { QcFaults } from '../qc/qc-faults';
import { assessmentCheck, loadZB } from '../zb/zb-check';
import { ZbPhotos } from '../zb/zb-photos';
import { ShownDefects } from './shown-defects';
import { ShownMeasures } from './shown-measures';

const TEXTS = { nobuilding: '', nocategory: '' };

let db: DbService;
let walk: ElementWalk;

beforeEach(async () => {
  TestBed.configureTestingModule({
    providers: [
      ElementWalk,
      { provide: Walk, useExisting: ElementWalk },
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideTranslateService(),
      QcFaults,
      ShownDefects,
      ShownMeasures,
      ZbPhotos,
    ],
  });
  db = TestBed.inject(DbService);
  walk = TestBed.inject(ElementWalk);
  await insertQuickCheck(db);
});

const show = (name: string) =>
  walk.fragenladen(walk.itemList().find((each) => each.name === name)!);

it('counts anew when what was found goes with its question, or with an upload', async () => {
  const room = { objekt_id: 3, raum_id: 1 };
  const measure = { ...room, aid: QC, mn_art: 'QuickCheck', stufe: 30 };
  await insert(db, 'vrk_massnahmen', { ...measure, quest_id: 5 }, measure);
  await insert(db, 'vrk_stoerung', { ...room, ref_id: QC, quest_id: 7 }, { ...room, ref_id: QC });
  const [measures, faults] = [TestBed.inject(ShownMeasures), TestBed.inject(QcFaults)];
  const shown = () => [measures.itemMn(), faults.itemSto()];
  await walk.open(specialCheck((await loadQC(db, QC))!, TEXTS));
  await show('Raum 1');
  await vi.waitFor(() => expect(shown()).toEqual([2, 2]));
  const [five, seven] = walk.shown()!.fragen;
  expect([five.sto, seven.sto]).toEqual([0, 1]);

  // the question box does
  await makeAnswers(db, walk.shown()!.evaluated, walk.shown()!.fragen);
  await walk.deactivatefrage(five);
  await vi.waitFor(() => expect(shown()).toEqual([1, 2]));

  await db.query({ sql: 'DELETE FROM vrk_stoerung WHERE quest_id = 7', parameters: [] });
  TestBed.inject(SharedService).uploadEnded.next();
  await vi.waitFor(() => expect(shown()).toEqual([1, 1]));
  expect(seven.sto).toBe(0);
});

it('counts what was found at an installation, whose photos go by the id that the server knows', async () => {
  const place = { objekt_id: 3, anlage_id: 70 };
  await insert(db, 'vrk_anlagen', { id: 70, objekt_id: 3, online_id: 9, bilder: 2, name: 'Lift' });
  const assessment = { objekt_id: 3, zb_typ: 'anlage', elemente: '[70]' };
  await insert(db, 'vrk_zustandsbewertung', { ...assessment, zb_id: 5 });
  const measure = { ...place, aid: 5, mn_art: 'zb' };
  await insert(db, 'vrk_massnahmen', { ...measure, stufe: 30 }, { ...measure, stufe: 31 });
  await insert(db, 'vrk_mangel', { ...place, zb_id: 5 }, { zb_id: 5, objekt_id: 3, anlage_id: 1 });

  const { itemMn } = TestBed.inject(ShownMeasures);
  const { mangelCount } = TestBed.inject(ShownDefects);
  const photos = TestBed.inject(ZbPhotos);
  await walk.open(assessmentCheck((await loadZB(db, 5))!, TEXTS, () => 30));
  await show('Lift');
  await vi.waitFor(() =>
    expect([itemMn(), mangelCount(), photos.anlagebilder()]).toEqual([1, 1, 2]),
  );

  const dialog = vi.spyOn(TestBed.inject(DialogService), 'openDialog').mockResolvedValue(undefined);
  await photos.photoModal();
  expect(dialog.mock.calls[0][1]).toEqual({
    pfad: 'anlagen',
    id: 70,
    onlineid: 9,
    objekt_id: 3,
    max: 4,
  });
});
