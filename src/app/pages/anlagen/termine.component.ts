import { Component, DestroyRef, effect, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { calendarOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { DialogService } from '../../components/dialog/dialog.service';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import { OverlaysService } from '../../services/screen/overlays.service';
import { Server } from '../../services/server/call';
import { type Mangeltermin, type Termin, terminelistePage } from './termineliste.page';

addIcons({ calendarOutline });

interface Termine {
  readonly ihtermine: Record<'termine1' | 'termine2' | 'termine3', readonly Termin[]>;
  readonly mangeltermine: readonly Mangeltermin[];
}

/** The button with the appointments and open defects that the server has for a record, if any. */
@Component({
  selector: 'termine-button',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    @if (listeCount()) {
      <bar-button
        icon="calendar-outline"
        [label]="'ANLAGEN.appointments' | translate"
        [count]="listeCount()"
        (do)="checkInfo(true)"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class TermineComponent {
  private readonly dialogs = inject(DialogService);
  private readonly overlays = inject(OverlaysService);
  private readonly server = inject(Server);

  readonly anlage_id = input.required<number>();
  /** 0 for the installation itself. */
  readonly teil_id = input(0);

  protected readonly listeCount = signal(0);
  /** The last question; the answer to an earlier one comes too late. */
  private asked = 0;

  constructor() {
    effect(() => {
      if (this.anlage_id()) void this.checkInfo(false, this.teil_id());
    });
    inject(DestroyRef).onDestroy(() => this.asked++);
  }

  /** Asks anew at every tap. Without a connection there are none, which only a tap has to be told. */
  protected async checkInfo(show: boolean, teil_id = this.teil_id()): Promise<void> {
    const question = ++this.asked;
    // a button that is tapped stays in its place
    if (show) this.overlays.dowait();
    else this.listeCount.set(0);
    const params = { anlage_id: this.anlage_id(), teil_id };
    try {
      const { ihtermine, mangeltermine } = await this.server
        .call<Termine>('getTermine', params, { lists: ['mangeltermine'] })
        .finally(() => show && this.overlays.stopwait());
      const { termine1, termine2, termine3 } = ihtermine;
      if (question !== this.asked) return;
      const all = [...termine1, ...termine2, ...termine3, ...mangeltermine];
      this.listeCount.set(all.length);
      if (!show || !this.listeCount()) return;
      await this.dialogs.openDialog(terminelistePage, {
        farbe: 'bs',
        Termine1: termine1,
        Termine2: termine2,
        Termine3: termine3,
        ListeMangeltermine: mangeltermine,
      });
    } catch (error) {
      log('checkInfo', error);
      if (!show || question !== this.asked) return;
      await this.overlays.presentAlert(escapeText(error));
    }
  }
}
