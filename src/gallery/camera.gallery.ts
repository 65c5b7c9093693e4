/*
 * Opens the photo dialog for different owners and shows what it leaves in the database. When the
 * component is created, it prepares the tables and puts in a single room; each opening waits for
 * that. Once the dialog is closed, the photo columns of the rooms and all rows of the photo queue
 * are read anew and shown as JSON.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton, IonToggle } from '@ionic/angular';

import { CameraPage } from '../app/components/camera/camera.page';
import { DialogService } from '../app/components/dialog/dialog.service';
import { DbService } from '../app/services/db/db.service';
import { insertMany, qb } from '../app/services/db/statements';
import type { PictureOwner } from '../app/services/pictures/kinds';
import { ToolsService } from '../app/services/state/tools.service';
import { row } from '../testing/rows';
import { GalleryFrameComponent } from './gallery-frame.component';

/** One owner of each sort. */
const ROOM: PictureOwner = { pfad: 'raeume', id: 64, onlineid: 0, objekt_id: 3, itemid: 0 };
/**
 * Takes the object and the zeros from `ROOM`; just the folder and the id differ.
 */
const INSTALLATION: PictureOwner = { ...ROOM, pfad: 'anlagen', id: 7 };
/**
 * `itemid` is the id of `ROOM`, the one room that `start()` puts in. Whoever changes one of them
 * has to change the other.
 */
const QUESTION: PictureOwner = { ...ROOM, pfad: 'fragenbilderrb', id: 5, onlineid: 9, itemid: 64 };

@Component({
  selector: 'gallery-camera',
  imports: [GalleryFrameComponent, IonButton, IonToggle],
  template: `
    <gallery-frame titel="Photos">
      <ion-button expand="block" (click)="open(room)">Room</ion-button>
      <ion-button expand="block" (click)="open(installation)">Installation</ion-button>
      <p>
        <ion-toggle (ionChange)="useSlots($event.detail.checked)">Five named photos</ion-toggle>
      </p>
      <ion-button expand="block" (click)="open(question)">Question</ion-button>
      <ion-button expand="block" (click)="open(room, 0)">No more pictures possible</ion-button>
      <p>
        Result: <output>{{ result() }}</output>
      </p>
      <pre>{{ stored() }}</pre>
    </gallery-frame>
  `,
})
export class CameraGallery {
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly tools = inject(ToolsService);

  protected readonly room = ROOM;
  protected readonly installation = INSTALLATION;
  protected readonly question = QUESTION;
  protected readonly result = signal('');
  protected readonly stored = signal('');

  /**
   * Kept as a promise so that `open()` can wait for it; if the preparation fails, each opening
   * fails with the same error. It uses `db`, which has to be declared above.
   */
  private readonly started = this.start();

  protected useSlots(on: boolean): void {
    // Replaces the whole configuration, so other keys are gone from it afterwards.
    this.tools.config.set([{ key: 'bilderoptionen', value: on ? '1' : '0' }]);
  }

  protected async open(owner: PictureOwner, max?: number): Promise<void> {
    this.result.set('');
    await this.started;
    // `max` is undefined except for the last button, whose 0 has to arrive as a number and not as
    // "no limit given".
    const closed = await this.dialogs.openDialog(CameraPage, { ...owner, max });
    const rooms = await this.db.query(
      qb.selectFrom('vrk_raumbuch').select(['id', 'bilder', 'bildernamen']),
    );
    const queue = await this.db.query(qb.selectFrom('bilder_protokoll').selectAll());
    this.stored.set(JSON.stringify([...rooms.rows, ...queue.rows], null, 1));
    this.result.set(JSON.stringify(closed) ?? 'nothing');
  }

  private async start(): Promise<void> {
    await this.db.createMissing();
    // Deleting comes first, so that exactly one room is left, without photos from an earlier
    // visit. The photo queue isn't emptied: its older rows show up again.
    await this.db.querybatch([
      qb.deleteFrom('vrk_raumbuch'),
      insertMany('vrk_raumbuch', [row('vrk_raumbuch', { id: ROOM.id })]),
    ]);
  }
}
