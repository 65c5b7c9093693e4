import { Component, effect, inject, input, signal } from '@angular/core';
import { IonCard, IonCardContent, IonCardHeader, IonCardTitle } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ModuleStart } from '../../services/start/module-start.service';
import {
  discardForms,
  formLabel,
  formName,
  type LeftForm,
} from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { EntryRowComponent } from '../list/rows/entry-row.component';
import type { EntryRow } from '../list/rows/rows';

/** Names what was typed and not saved when the app was ended; a tap goes on with it. */
@Component({
  selector: 'unfinished-notice',
  imports: [EntryRowComponent, IonCard, IonCardContent, IonCardHeader, IonCardTitle, TranslatePipe],
  template: `
    @if (forms().length) {
      <ion-card class="notice">
        <ion-card-header>
          <ion-card-title>{{ 'UNFINISHED.title' | translate }}</ion-card-title>
        </ion-card-header>
        <ion-card-content>{{ 'UNFINISHED.hint' | translate }}</ion-card-content>
        @for (form of forms(); track form.id) {
          <entry-row
            [row]="row(form)"
            [deleting]="true"
            (open)="unfinished.goOn(form)"
            (delete)="discard(form)"
          />
        }
      </ion-card>
    }
  `,
})
export class UnfinishedNoticeComponent {
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  private readonly start = inject(ModuleStart);
  private readonly translate = inject(TranslateService);
  protected readonly unfinished = inject(Unfinished);

  /** Turns over at each visit of the page. */
  readonly refresh = input.required<boolean>();

  protected readonly forms = signal<readonly LeftForm[]>([]);

  constructor() {
    effect(() => {
      this.refresh();
      void this.load();
    });
  }

  protected row(form: LeftForm): EntryRow {
    const { id, name } = form;
    const label = this.translate.instant(formLabel(form));
    const lines = name ? [{ text: label }] : [];
    return { id, online_id: 0, title: name || label, lines, selected: false };
  }

  protected async discard(form: LeftForm): Promise<void> {
    const name = escapeText(formName(this.translate, form));
    const text = (key: string) => this.translate.instant(key);
    const question = `<b>${name}</b><br><br>${text('GENERAL.ALERTS.discard')}`;
    const [header, yes] = [text('GENERAL.ALERTS.confirm'), text('GENERAL.BUTTONS.discard')];
    if (!(await this.overlays.confirm(question, header, yes))) return;
    await discardForms(this.db, [form]);
    await this.load();
  }

  private async load(): Promise<void> {
    await this.start.started;
    this.forms.set(await this.unfinished.left());
  }
}
