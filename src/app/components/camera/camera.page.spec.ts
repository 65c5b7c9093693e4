import { TestBed } from '@angular/core/testing';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { provideFiles } from '../../../testing/files';
import { insert } from '../../../testing/rows';
import { Camera } from '../../platform/camera';
import { Files } from '../../platform/files';
import { DbService } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { OverlaysService } from '../../services/screen/overlays.service';
import { DialogRef } from '../dialog/dialog-ref';
import { CameraPage } from './camera.page';

let db: DbService;
let files: Files;
let told: string[];
let closed: unknown;

beforeEach(async () => {
  closed = 'open';
  TestBed.configureTestingModule({
    providers: [
      provideDatabase(),
      provideFiles(),
      provideIonicAngular(),
      provideTranslateService(),
      { provide: Camera, useValue: { take: async () => 'shot.jpg' } },
      { provide: DialogRef, useValue: new DialogRef((result) => (closed = result)) },
    ],
  });
  db = TestBed.inject(DbService);
  files = TestBed.inject(Files);
  await files.write('shot.jpg', 'photo');
  await insert(db, 'vrk_raumbuch', { id: 64, bilder: 2, bildernamen: 'old.jpg,older.jpg' });
  told = [];
  vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(async (text) => {
    told.push(text);
  });
});

/** Opens the photos of room 64 and waits until they, or the reason against it, are shown. */
async function open(changed = () => {}) {
  const fixture = TestBed.createComponent(CameraPage);
  fixture.componentRef.setInput('changed', changed);
  fixture.componentRef.setInput('pfad', 'raeume');
  fixture.componentRef.setInput('id', 64);
  const element: HTMLElement = fixture.nativeElement;
  await vi.waitFor(() => {
    fixture.detectChanges();
    expect(element.querySelector('.empty, photo-tile')).not.toBeNull();
  });
  return element;
}

async function counted() {
  const rooms = qb.selectFrom('vrk_raumbuch').select(['bilder', 'bildernamen']);
  return (await db.query(rooms)).rows[0];
}

function close(element: HTMLElement): void {
  element.querySelector<HTMLElement>('ion-header ion-button')!.click();
}

it('makes a missing folder and counts no picture in it', async () => {
  close(await open());
  expect(closed).toEqual({ bilder: 0 });
  expect((await files.entry('Tarvo/raeume/r64')).isFile).toBe(false);
  await vi.waitFor(async () => expect(await counted()).toEqual({ bilder: 0, bildernamen: '' }));
});

it('changes no count while the folder cannot be read', async () => {
  vi.spyOn(files, 'list').mockRejectedValue(new Error('locked'));
  const element = await open();
  expect(element.querySelector('.take')).toBeNull();
  close(element);
  expect(closed).toBeUndefined();
  expect(await counted()).toEqual({ bilder: 2, bildernamen: 'old.jpg,older.jpg' });
});

it('takes a photo back that could not be queued, and says so', async () => {
  const element = await open();
  await db.query({ sql: 'DROP TABLE bilder_protokoll', parameters: [] });
  element.querySelector<HTMLElement>('.take')!.click();
  await vi.waitFor(() => expect(told).toEqual(['MODALS.camera.notstored']));
  expect(await files.list('Tarvo/raeume/r64')).toEqual([]);
  close(element);
  expect(closed).toEqual({ bilder: 0 });
});

it('tells of a photo while it is still open, but not of a look', async () => {
  const changed = vi.fn();
  const element = await open(changed);
  expect(changed).not.toHaveBeenCalled();
  element.querySelector<HTMLElement>('.take')!.click();
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(1));
  expect(closed).toBe('open');
});
