import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { Store } from '../../platform/store';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { OpenEvaluation } from './open';

const check = { id: 8, name: 'Rundgang', typ: 'raum' };

it.each<[string, (open: OpenEvaluation) => Promise<boolean>, entries: Record<string, string>]>([
  [
    'QcListePage/QcMenuSbewertungPage',
    (open) => open.quickCheck({ ...check, special: 1 }),
    { qid: '8', typ: 'raum' },
  ],
  [
    'QcListePage/QcMenuNbewertungPage',
    (open) => open.quickCheck({ ...check, special: null }),
    { qid: '8' },
  ],
  ['QsListePage/QsMenuTbewertungPage', (open) => open.serviceCheck('tb', check), { aid: '8' }],
  [
    'ZbListePage/ZbMenuNbewertungPage',
    (open) => open.assessment({ ...check, element: { id: 5, name: 'Büro' } }),
    { zid: '8', lastzbraum: '5', lastzbelementnameraum: 'Büro' },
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
