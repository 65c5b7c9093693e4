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
import { type LeftForm, type OpenForm, whereIn } from '../../../services/unfinished/left-forms';
import { Unfinished } from '../../../services/unfinished/unfinished.service';

addIcons({ refresh, send });

interface Entry {
  readonly beschreibung: string;
  /** Who has written it, and when. */
  readonly wer: string;
  readonly color2: string;
  /** How its bubble looks, and on which side it stands. */
  readonly class: string | null;
}

/** A message that was sent without an answer: the server may have it. */
interface Unanswered {
  readonly message: string;
  /** How often the history had it before. */
  readonly before: number;
}

/** How often the user has written it. */
const countOf = (message: string, entries: readonly Entry[] = []): number =>
  entries.filter((each) => each.class?.includes('from-me') && each.beschreibung === message).length;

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
  private readonly unfinished = inject(Unfinished);

  /** Server id of the record, and the one that it has here. */
  readonly id = input(0);
  readonly ticketid = input(0);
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
  private unanswered?: Unanswered;
  private readonly chat = viewChild<ElementRef<HTMLElement>>('chat');

  constructor() {
    this.dialog.unsaved = () => !!this.nachricht().trim();
    this.dialog.form = () => ({
      ...this.form(),
      name: this.nachricht(),
      values: { unanswered: this.unanswered },
    });
  }

  async ngOnInit(): Promise<void> {
    await this.loadVerlauf();
    // what was typed when the app was ended waits for its own tap
    if (this.nachricht()) return;
    const unanswered = ({ values }: LeftForm) => (values as { unanswered?: Unanswered }).unanswered;
    await this.unfinished.resume(
      this.form(),
      [],
      (left) => {
        this.nachricht.set(left.name);
        this.unanswered = unanswered(left);
      },
      (left) => this.hasArrived(left.name, unanswered(left)),
    );
  }

  private form(): OpenForm {
    const record = { kind: 'ticket', record_id: this.ticketid(), opened: {} } as const;
    return { ...record, page: 'MstTicketPage', part: 'message', where: whereIn({}) };
  }

  private hasArrived(message: string, sent?: Unanswered): boolean {
    return sent?.message === message && countOf(message, this.elemente()) > sent.before;
  }

  /** Reads the history, and adds what was typed. That stays in its field until the server has it. */
  protected async loadVerlauf(): Promise<void> {
    if (this.loading()) return;
    this.loading.set(true);
    const typed = this.nachricht();
    const elemente = await this.road.ask(() => this.ask(typed.trim() ? typed : ''));
    this.loading.set(false);
    if (!elemente) return;
    this.unanswered = undefined;
    // somebody may have gone on typing
    this.nachricht.update((now) => (now === typed ? '' : now));
    void this.unfinished.store();
    this.elemente.set(elemente);
    // that is its end
    const chat = this.chat()?.nativeElement;
    if (chat) chat.scrollTop = 0;
  }

  private async ask(message: string): Promise<readonly Entry[]> {
    if (!message) return this.request('');
    // without it, nobody could tell afterwards whether an unanswered message has arrived
    if (!this.elemente() || this.unanswered?.message === message)
      this.elemente.set(await this.request(''));
    const now = this.elemente()!;
    if (this.hasArrived(message, this.unanswered)) return now;
    this.unanswered = { message, before: countOf(message, now) };
    // the app may be ended while the server takes its time
    await this.unfinished.store();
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
