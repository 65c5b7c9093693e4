import { Component, inject, signal } from '@angular/core';
import { md5 } from 'js-md5';

import { BarButtonComponent } from '../app/components/bar/bar-button.component';
import { ListCardComponent } from '../app/pages/list/list-card.component';
import type { EntryRow } from '../app/pages/list/rows/rows';
import { Store } from '../app/platform/store';
import { DbService } from '../app/services/db/db.service';
import { qb } from '../app/services/db/statements';
import { Pictures } from '../app/services/pictures/pictures.service';
import { ServerConnection } from '../app/services/server/connection';
import { SharedService } from '../app/services/state/shared.service';

/** A module's list in small. */
@Component({
  selector: 'gallery-listen',
  imports: [BarButtonComponent, ListCardComponent],
  template: `
    <list-card
      page="RListePage"
      titel="GENERAL.FM.rooms"
      empty="RAEUME.noinfo"
      [pictures]="['raeume']"
      [(rows)]="elemente"
    >
      <bar-button bar icon="images-outline" label="Six photos" (do)="photograph()" />
    </list-card>
  `,
})
export class ListGallery {
  private readonly connection = inject(ServerConnection);
  private readonly db = inject(DbService);
  private readonly pictures = inject(Pictures);
  private readonly shared = inject(SharedService);
  private readonly store = inject(Store);

  protected readonly elemente = signal<readonly EntryRow[]>(
    Array.from({ length: 500 }, (_, id) => ({
      id,
      online_id: id,
      title: `Raum ${id}`,
      lines: [],
      selected: false,
    })),
  );

  /** Photos that an upload of their rooms left behind, and a signed-in user. */
  protected async photograph(): Promise<void> {
    await this.db.createMissing();
    const owner = { pfad: 'raeume', id: 64, onlineid: 64, objekt_id: 3, itemid: 0 } as const;
    for (let i = 0; i < 6; i++)
      await this.pictures.add(owner, new Blob([new Uint8Array(300_000)]), `${i}.jpg`);
    await this.db.query(qb.updateTable('bilder_protokoll').set({ tosend: 1 }));

    const url = 'http://localhost:4200';
    const { token } = await this.connection.signIn(url, 'krause', md5('werkstatt'));
    await this.store.set('serverurl', url);
    await this.store.set('token', token);
    this.shared.uploadEnded.next();
  }
}
