import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../../testing/database';
import { A } from '../../../../testing/places';
import { insert } from '../../../../testing/rows';
import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { SharedService } from '../../../services/state/shared.service';
import { RAUM } from '../../raeume/kinds';
import { RecordLinksComponent } from './record-links.component';

it('defects that go up after the way back are no longer counted', async () => {
  TestBed.configureTestingModule({
    providers: [provideDatabase(), provideRouter([]), provideTranslateService()],
  });
  const db = TestBed.inject(DbService);
  await insert(db, 'vrk_mangel', { id: A, raum_id: 7 });
  const links = TestBed.createComponent(RecordLinksComponent);
  links.componentRef.setInput('kind', RAUM);
  links.componentRef.setInput('record', { id: 7 });
  links.componentRef.setInput('objekt_id', 1);
  const count = () => links.componentInstance['mangelCount']();
  await expect.poll(count).toBe(1);
  await db.query(qb.deleteFrom('vrk_mangel'));
  TestBed.inject(SharedService).uploadEnded.next();
  await expect.poll(count).toBe(0);
});
