/*
 * Lists the documents of one record in a dialog and leaves opening them to `server-file`. The
 * names are asked for once, when the dialog starts; without an answer it closes itself, with the
 * same result as the back button.
 */
import { Component, inject, input, type OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { ServerFileComponent } from '../../../components/files/server-file.component';
import type { ServerFile } from '../../../components/files/server-files.service';
import { Server } from '../../../services/server/call';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';

/** The documents that the server has of one record. */
@Component({
  selector: 'app-docviewer',
  imports: [DialogFrameComponent, ServerFileComponent, TranslatePipe],
  template: `
    <dialog-frame [titel]="titel()" [farbe]="farbe()" (back)="dialog.close({ id: 0 })">
      <div class="column">
        @for (file of elemente(); track file) {
          <server-file [file]="file" />
        } @empty {
          @if (loaded()) {
            <h2 class="empty">{{ 'GENERAL.ALERTS.nofiles' | translate }}</h2>
          }
        }
      </div>
    </dialog-frame>
  `,
})
export class DocviewerPage implements OnInit {
  readonly dialog = inject<DialogRef<{ id: number }>>(DialogRef);
  private readonly road = inject(DownloadRoad);
  private readonly server = inject(Server);

  /** The record, and what the server calls its kind. */
  readonly dataid = input.required<number>();
  /**
   * Read only in `ngOnInit`, as are the id and the extension, so changing them later loads nothing
   * new.
   */
  readonly typ = input.required<string>();
  /** Only documents of this type. */
  readonly extension = input.required<string>();
  readonly titel = input('');
  readonly farbe = input('dark');

  protected readonly elemente = signal<readonly ServerFile[]>([]);
  /**
   * Keeps "no answer yet" apart from "no documents"; without it the empty text would show during
   * loading.
   */
  protected readonly loaded = signal(false);

  async ngOnInit(): Promise<void> {
    const params = { id: this.dataid(), typ: this.typ(), extension: this.extension() };
    // An empty array is truthy, so a record without documents stays open and only a missing answer
    // closes the dialog.
    const names = await this.road.ask(() => this.documents(params));
    // an empty list would say that there are none
    if (!names) return this.dialog.close({ id: 0 });
    // `pos` is the index in the server's list, so the second name asks for 1. Sorting or filtering
    // the names before this step would fetch other documents.
    this.elemente.set(
      names.map((name, pos) => ({ func: 'getDoc', params: { ...params, pos }, name })),
    );
    this.loaded.set(true);
  }

  /**
   * A reply whose `elemente` is absent or null counts as an empty list, not as a failure.
   */
  private async documents(params: { id: number; typ: string; extension: string }) {
    const options = { body: {}, mayLack: ['elemente'] } as const;
    const reply = await this.server.call<{ elemente?: string[] | null }>(
      'getDocuments',
      params,
      options,
    );
    return reply.elemente ?? [];
  }
}
