import {
  Component,
  computed,
  ElementRef,
  inject,
  input,
  type OnInit,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonTextarea, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { refresh, send } from 'ionicons/icons';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { Server } from '../../../services/server/call';
import { DownloadRoad } from '../../../services/transfer/download/download-road.service';

addIcons({ refresh, send });

interface Entry {
  readonly beschreibung: string;
  /** Who has written it, and when. */
  readonly wer: string;
  readonly color2: string;
  /** How its bubble looks, and on which side it stands. */
  readonly class: string;
}

/** The history of a record on the server, as a chat. */
@Component({
  selector: 'app-verlauf',
  imports: [DialogFrameComponent, IonButton, IonIcon, IonTextarea, IonToolbar, TranslatePipe],
  templateUrl: './verlauf.page.html',
  styleUrl: './verlauf.page.css',
})
export class VerlaufPage implements OnInit {
  readonly dialog = inject<DialogRef<void>>(DialogRef);
  private readonly road = inject(DownloadRoad);
  private readonly server = inject(Server);

  /** Server id of the record. */
  readonly id = input(0);
  readonly typ = input('');
  readonly userId = input(0);
  readonly farbe = input('dark');

  /** Nothing until the server has answered. */
  protected readonly elemente = signal<readonly Entry[] | undefined>(undefined);
  protected readonly nachricht = signal('');
  protected readonly loading = signal(false);
  protected readonly message = computed(() => {
    if (this.elemente()) return 'TICKET.nohistory';
    return this.loading() ? 'GENERAL.ALERTS.wait' : 'MODALS.chat.failed';
  });
  /** What was sent without an answer: the server may have it. */
  private unanswered = '';
  private readonly chat = viewChild<ElementRef<HTMLElement>>('chat');

  constructor() {
    this.dialog.unsaved = () => !!this.nachricht().trim();
  }

  ngOnInit(): void {
    void this.loadVerlauf();
  }

  /** Reads the history, and adds what was typed. That stays in its field until the server has it. */
  protected async loadVerlauf(): Promise<void> {
    if (this.loading()) return;
    this.loading.set(true);
    const typed = this.nachricht();
    const elemente = await this.road.ask(() => this.ask(typed.trim() ? typed : ''));
    this.loading.set(false);
    if (!elemente) return;
    this.unanswered = '';
    // somebody may have gone on typing
    this.nachricht.update((now) => (now === typed ? '' : now));
    this.elemente.set(elemente);
    // that is its end
    const chat = this.chat()?.nativeElement;
    if (chat) chat.scrollTop = 0;
  }

  private async ask(message: string): Promise<readonly Entry[]> {
    if (!message) return this.request('');
    let before = this.elemente();
    if (!before) {
      // without it, nobody could tell afterwards whether an unanswered message has arrived
      before = await this.request('');
      this.elemente.set(before);
    } else if (message === this.unanswered) {
      const now = await this.request('');
      const count = (entries: readonly Entry[]) =>
        entries.filter(({ beschreibung }) => beschreibung === message).length;
      if (count(now) > count(before)) return now;
    }
    this.unanswered = message;
    return this.request(message);
  }

  private async request(message: string): Promise<readonly Entry[]> {
    const params = { typ: this.typ(), target_id: this.id(), user_id: this.userId(), message };
    const list = ['verlauf' as const];
    const { verlauf } = await this.server.call<{ verlauf?: Entry[] }>(
      'loadVerlauf',
      params,
      // with a new message there is a history
      message ? { lists: list } : { mayLack: list },
    );
    return verlauf ?? [];
  }
}
