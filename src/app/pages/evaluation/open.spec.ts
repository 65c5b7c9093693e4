import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { Store } from '../../platform/store';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { OpenEvaluation } from './open';

it.each<[string, (open: OpenEvaluation) => Promise<boolean>, entries: Record<string, string>]>([
  ['QcListePage/QcMenuSbewertungPage', (open) => open.quickCheck(8, true), { qid: '8' }],
  ['QcListePage/QcMenuNbewertungPage', (open) => open.quickCheck(8, false), { qid: '8' }],
  ['QsListePage/QsMenuTbewertungPage', (open) => open.serviceCheck('tb', 8), { aid: '8' }],
  [
    'ZbListePage/ZbMenuNbewertungPage',
    (open) => open.assessment(8, 5),
    { zid: '8', lastzbanlage: '5' },
  ],
])('opens %s, but not during an upload', async (url, open, entries) => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  const navigate = vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockResolvedValue(true);
  const busy = vi.spyOn(TestBed.inject(UploadRoad), 'busy').mockReturnValue(true);
  expect(await open(TestBed.inject(OpenEvaluation))).toBe(false);
  expect(navigate).not.toHaveBeenCalled();
  busy.mockReturnValue(false);
  expect(await open(TestBed.inject(OpenEvaluation))).toBe(true);
  expect(navigate).toHaveBeenCalledWith(url);
  for (const [key, value] of Object.entries(entries))
    expect(TestBed.inject(Store).get(key)).toBe(value);
});
