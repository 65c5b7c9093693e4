import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { provideFiles } from '../../../../testing/files';
import { A, B } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DialogService } from '../../../components/dialog/dialog.service';
import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { type DefectInfo, ParametersService } from '../../../services/state/parameters.service';
import { SharedService } from '../../../services/state/shared.service';
import { ToolsService } from '../../../services/state/tools.service';
import { KindUpload } from '../../record/kind-upload.service';
import { AuswahlhelperModal } from '../auswahlhelper/auswahlhelper.modal';
import { MstMglEditPage } from './mgl-form.page';
import { MstMglPage } from './mgl-list.page';

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideRouter([]),
      provideTranslateService(),
    ],
  });
  // a list measures its rows, which only a browser can
  TestBed.overrideComponent(MstMglPage, { set: { template: '', imports: [] } });
});

async function open() {
  const page = TestBed.createComponent(MstMglPage).componentInstance;
  await vi.waitFor(() => expect(page['loaded']()).toBe(true));
  return page;
}

it.each([
  ['1', { bilder: 0 }, false],
  ['1', { bilder: 1 }, true],
  ['1', { online_id: 7 }, true],
  ['0', { bilder: 0 }, true],
  ['1', { bilder: 0 }, true, ''],
])('photo duty %s: %o may go up: %s', async (value, defect, goes, photos = '2') => {
  const duty = { key: 'appfotoverpflichtung', value };
  TestBed.inject(ToolsService).config.set([duty, { key: 'mangel_bilderzahl', value: photos }]);
  const photographed = { id: B, bezeichnung: 'Riss', bilder: 2 };
  const tested = { id: A, bezeichnung: 'Leck', ...defect };
  await insert(TestBed.inject(DbService), 'vrk_mangel', tested, photographed);
  const upload = vi.spyOn(TestBed.inject(KindUpload), 'upload').mockResolvedValue();
  const told = vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockResolvedValue();
  const page = await open();
  page['elemente']().forEach((row) => (row.selected = true));
  await page['hochladen']();
  expect(upload.mock.calls).toEqual(goes ? [['mangel', [A, B]]] : []);
  const text = 'MANGEL.LIST.message6<br><br>MANGEL.LIST.lacks: Leck';
  expect(told.mock.calls).toEqual(goes ? [] : [[text]]);
  // still ticked for the next try
  expect(page['elemente']().every(({ selected }) => selected)).toBe(true);
});

it('what an upload took away is gone from a list that was opened meanwhile', async () => {
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_mangel', { id: A, bezeichnung: 'Leck' }, { id: B, bezeichnung: 'Riss' });
  const page = await open();
  page['elemente']().forEach((row) => (row.selected = true));
  await db.query(qb.deleteFrom('vrk_mangel').where('id', '=', A));
  TestBed.inject(SharedService).uploadEnded.next();
  await expect.poll(() => page['elemente']()).toMatchObject([{ id: B, selected: true }]);
});

it('a new defect of a service check is on the element that is chosen for it', async () => {
  const ofCheck = { ref_id: 5, ref_typ: 'qs_id' } as const;
  const start: DefectInfo = {
    mglid: 0,
    typ: 'tech_id',
    mstname: 'Reinigung',
    selectedItem: 30,
    selectedObjekt_id: 4,
    mangeltyp: 'gw',
    mangeltech_id: 0,
    ...ofCheck,
  };
  TestBed.inject(ParametersService).setParams({ defects: start });
  await Promise.resolve();
  const page = await open();
  const element = { typ: 'Raum', mstname: 'Flur', selectedItem: 12, mangeltyp: 'normal' };
  const chosen = { ...element, mangeltech_id: 31 };
  const dialogs = vi.spyOn(TestBed.inject(DialogService), 'openDialog');
  dialogs.mockResolvedValueOnce({ ...chosen, objekt_id: 4 } as never).mockResolvedValue(undefined);
  await page['createMst']();
  expect(dialogs.mock.calls).toEqual([
    [AuswahlhelperModal, { typmst: 'mgl', farbe: 'mst', objekt_id: 4 }, { fades: false }],
    [MstMglEditPage, { ...chosen, selectedObjekt_id: 4, ...ofCheck }],
  ]);
});
