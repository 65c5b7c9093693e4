import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { DbService } from '../../services/db/db.service';
import type { NotedKind } from '../../services/elements/notes';
import { openedOf } from '../../services/elements/opened';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import { OpenEvaluation } from './open';

it.each<[string, NotedKind, (open: OpenEvaluation, id: number) => Promise<boolean>]>([
  ['QcListePage/QcMenuSbewertungPage', 'quickcheck', (open, id) => open.quickCheck(id, true)],
  ['QcListePage/QcMenuNbewertungPage', 'quickcheck', (open, id) => open.quickCheck(id, false)],
  ['QsListePage/QsMenuTbewertungPage', 'servicecheck', (open, id) => open.serviceCheck('tb', id)],
  ['ZbListePage/ZbMenuNbewertungPage', 'zustandsbewertung', (open, id) => open.assessment(id, 5)],
])('opens %s, but not during an upload', async (url, kind, open) => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideIonicAngular(), provideTranslateService()],
  });
  const shown = () => openedOf(TestBed.inject(DbService), kind);
  const navigate = vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockResolvedValue(true);
  const busy = vi.spyOn(TestBed.inject(UploadRoad), 'busy').mockReturnValue(true);
  expect(await open(TestBed.inject(OpenEvaluation), 7)).toBe(false);
  expect([await shown(), navigate.mock.calls]).toEqual([0, []]);
  busy.mockReturnValue(false);
  for (const id of [7, 8]) expect(await open(TestBed.inject(OpenEvaluation), id)).toBe(true);
  expect(navigate).toHaveBeenLastCalledWith(url);
  expect(await shown()).toBe(8);
});
