import { Component, inject } from '@angular/core';

import { DialogService } from '../../../components/dialog/dialog.service';
import { ELEMENTS } from '../../../services/elements/kinds';
import { ToolsService } from '../../../services/state/tools.service';
import { DownloadSearch } from '../../../services/transfer/download/download-search';
import type { LeftForm } from '../../../services/unfinished/left-forms';
import { onChosen } from '../../../services/unfinished/unfinished.service';
import { ModuleListComponent } from '../../list/module-list.component';
import { RecordListPage } from '../../list/record-list-page';
import type { EntryRow } from '../../list/rows/rows';
import { AuswahlhelperModal } from '../auswahlhelper/auswahlhelper.modal';
import { begunAgain } from '../elements';
import { storedTicket } from './ticket-data';
import { ticketDownload } from './ticket-download';
import { MstTicketEditPage } from './ticket-form.page';
import { localTickets } from './ticket-row';
import { VerlaufPage } from './verlauf.page';

/** What a new ticket is on. */
interface TicketStart {
  readonly typ: string;
  readonly mstname: string;
  readonly selectedItem: number;
  readonly selectedObjekt_id: number;
}

/** The tickets on the device. */
@Component({
  selector: 'app-mst-ticket',
  imports: [ModuleListComponent],
  templateUrl: './ticket-list.page.html',
})
export class MstTicketPage extends RecordListPage {
  private readonly dialogs = inject(DialogService);
  private readonly tools = inject(ToolsService);

  protected readonly kind = { element: 'ticket' } as const;
  protected readonly deleteQuestion = 'TICKET.LIST.message2';
  protected readonly search = new DownloadSearch(ticketDownload());
  protected readonly farbe = 'mst';
  protected readonly pictures = ELEMENTS.ticket.bilder;

  constructor() {
    super();
    onChosen((left) => this.goOn(left));
  }

  /** What was typed when the app was ended. */
  private async goOn(left: LeftForm): Promise<void> {
    if (left.part) {
      const ticket = await storedTicket(this.db, left.record_id);
      return ticket ? this.verlauf(ticket) : this.tell('REGISTER.norecord');
    }
    if (left.record_id) return this.editElement(left.record_id);
    const begun = begunAgain<TicketStart>(left);
    return begun ? this.addTo(begun) : this.createMst();
  }

  protected readElemente(): Promise<EntryRow[]> {
    return localTickets(this.db, this.translate);
  }

  protected async createMst(): Promise<void> {
    if (this.road.busy()) return;
    const { farbe } = this;
    const chosen = await this.dialogs.openDialog(
      AuswahlhelperModal,
      { typmst: 'ticket', farbe },
      { fades: false },
    );
    if (!chosen?.selectedItem || this.road.busy()) return;
    const { typ, mstname, selectedItem, objekt_id: selectedObjekt_id } = chosen;
    await this.addTo({ typ, mstname, selectedItem, selectedObjekt_id });
  }

  private async addTo(element: TicketStart): Promise<void> {
    await this.dialogs.openDialog(MstTicketEditPage, element);
    await this.loadElemente();
  }

  protected async editElement(ticketid: number): Promise<void> {
    if (this.road.busy()) return;
    await this.dialogs.openDialog(MstTicketEditPage, { ticketid });
    await this.loadElemente();
  }

  protected async verlauf({
    id: ticketid,
    online_id: id,
  }: Pick<EntryRow, 'id' | 'online_id'>): Promise<void> {
    const record = { id, ticketid, typ: 'ticket', farbe: this.farbe };
    await this.dialogs.openDialog(VerlaufPage, { ...record, userId: this.tools.userId() });
  }
}
