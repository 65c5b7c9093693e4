import { Component, inject, input, type OnInit, signal } from '@angular/core';
import { IonCard, IonCardContent, IonCardHeader, IonCardTitle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';
import { ServerFileComponent } from '../files/server-file.component';
import { loadTips, type Tip } from './tips-data';

/** The tips for one question. Their files come from the server when they are asked for. */
@Component({
  selector: 'app-tipps',
  imports: [
    DialogFrameComponent,
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    ServerFileComponent,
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
            @for (file of tip.files; track file) {
              <server-file [file]="file" />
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

  readonly frage = input.required<{ readonly id: number }>();
  readonly farbe = input('dark');

  protected readonly tipps = signal<readonly Tip[]>([]);

  async ngOnInit(): Promise<void> {
    this.tipps.set(await loadTips(this.db, this.frage().id));
  }
}
