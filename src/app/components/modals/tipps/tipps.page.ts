import { Component, inject, input, type OnInit, signal } from '@angular/core';
import {
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardTitle,
  IonIcon,
  IonSpinner,
} from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { downloadOutline } from 'ionicons/icons';

import { FileOpener } from '../../../platform/file-opener';
import { Files } from '../../../platform/files';
import { safeName } from '../../../platform/paths';
import { DbService } from '../../../services/db/db.service';
import { Server, ServerError } from '../../../services/server/call';
import { log } from '../../../services/tools/log';
import { OverlaysService } from '../../../services/tools/overlays.service';
import { escapeText } from '../../../services/tools/text';
import { DialogFrameComponent } from '../../dialog/dialog-frame.component';
import { DialogRef } from '../../dialog/dialog-ref';
import { loadTips, type Tip, type TipFile } from './tips-data';

addIcons({ downloadOutline });

/** The tips for one question. Their files come from the server when they are asked for. */
@Component({
  selector: 'app-tipps',
  imports: [
    DialogFrameComponent,
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  template: `
    <dialog-frame
      [titel]="'GENERAL.ALERTS.tips' | translate"
      [farbe]="farbe()"
      (back)="dialog.close({ id: 0 })"
    >
      @for (tip of tipps(); track tip.id) {
        <ion-card>
          <ion-card-header>
            <ion-card-title>{{ tip.name }}</ion-card-title>
          </ion-card-header>
          <ion-card-content>{{ tip.beschreibung }}</ion-card-content>
          @if (tip.files.length) {
            <h2>{{ 'GENERAL.GENERAL.files' | translate }}</h2>
            @for (file of tip.files; track file.pos) {
              <button [disabled]="loading()" (click)="download(tip, file)">
                <span>{{ file.name }}</span>
                @if (loading() === file) {
                  <ion-spinner />
                } @else {
                  <ion-icon
                    name="download-outline"
                    [attr.aria-label]="'GENERAL.BUTTONS.download' | translate"
                  />
                }
              </button>
            }
          }
        </ion-card>
      }
    </dialog-frame>
  `,
  styleUrl: './tipps.page.css',
})
export class TippsPage implements OnInit {
  readonly dialog = inject<DialogRef<{ id: number }>>(DialogRef);
  private readonly db = inject(DbService);
  private readonly files = inject(Files);
  private readonly opener = inject(FileOpener);
  private readonly overlays = inject(OverlaysService);
  private readonly server = inject(Server);
  private readonly translate = inject(TranslateService);

  readonly frage = input.required<{ readonly id: number }>();
  readonly farbe = input('dark');

  protected readonly tipps = signal<readonly Tip[]>([]);
  protected readonly loading = signal<TipFile | undefined>(undefined);

  async ngOnInit(): Promise<void> {
    this.tipps.set(await loadTips(this.db, this.frage().id));
  }

  protected async download({ id }: Tip, file: TipFile): Promise<void> {
    this.loading.set(file);
    try {
      const content = await this.server.blob('getFile', { id, pos: file.pos });
      await this.files.createFolder('Tarvo');
      const path = `Tarvo/${safeName(file.name)}`;
      await this.files.write(path, content);
      await this.opener.open(path, content.type);
    } catch (error) {
      log('getFile', error);
      const text = this.translate.instant('MODALS.tips.notopened');
      await this.overlays.presentAlert(error instanceof ServerError ? escapeText(error) : text);
    } finally {
      this.loading.set(undefined);
    }
  }
}
