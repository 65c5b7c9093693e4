import { Component, computed, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DateTimePickerComponent } from '../../../components/datum/datetimepicker.component';
import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../../components/fields/fixed-field.component';
import { SpezifikationenComponent } from '../../../components/spezifikationen/spezifikationen.component';
import { converttoSQLiteDatetime } from '../../../services/formats/dates';
import { configuredList } from '../../../services/lists/configured-list';
import { whereIn } from '../../../services/unfinished/left-forms';
import { ModuleFormBarComponent } from '../../record/module-form-bar.component';
import { RecordFieldComponent } from '../../record/record-field.component';
import type { Field } from '../../record/record-kind';
import { SendingForm } from '../../record/sending-form';
import { WhileSendingDirective } from '../../record/while-sending.directive';
import { nameWhere, placedOn } from '../elements';
import { getPrio, type Prio, standardPrio } from '../priorities';
import { standardTextMay } from '../standard-text';
import {
  missingIn,
  newTicket,
  rowOf,
  type StandardText,
  standardTexts,
  storedTicket,
  type Ticket,
  ticketElement,
  ticketHandlers,
  ticketLabel,
} from './ticket-data';

/** The form of one ticket. */
@Component({
  selector: 'app-mst-ticket-edit',
  imports: [
    ChoiceFieldComponent,
    DateTimePickerComponent,
    DialogFrameComponent,
    FixedFieldComponent,
    ModuleFormBarComponent,
    RecordFieldComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './ticket-form.page.html',
  hostDirectives: [WhileSendingDirective],
})
export class MstTicketEditPage extends SendingForm<'ticket', Ticket> {
  /** The ticket to edit, 0 for a new one; the other inputs are what that starts with. */
  readonly ticketid = input(0);
  readonly typ = input('');
  readonly mstname = input('');
  readonly selectedItem = input(0);
  readonly selectedObjekt_id = input(0);
  readonly ref_id = input(0);

  protected readonly element = 'ticket';
  protected readonly added = 'TICKET.EDIT.message2';
  protected readonly updated = 'TICKET.EDIT.message1';
  protected readonly missingIn = missingIn;
  protected readonly rowOf = rowOf;
  protected readonly reread = storedTicket;

  protected readonly DESCRIPTION: Field = {
    column: 'beschreibung',
    label: 'TICKET.EDIT.description',
    input: 'long',
  };
  protected readonly ticketLabel = ticketLabel;
  protected readonly isAdmin = this.tools.isAdmin;
  protected readonly StatusListe = this.configured('arTicketStatus');
  protected readonly kategorien = this.configured('ticketkats');
  private readonly mayReplace = standardTextMay();
  private readonly handlers = ticketHandlers(this.configuration.getConfvalue('arTicketBearbeiter'));

  protected readonly prio = signal<readonly Prio[]>([]);
  protected readonly titelstandort = signal('');
  private readonly katalog = signal<readonly StandardText[]>([]);

  protected readonly texts = computed(() =>
    this.katalog().filter(({ kat_id }) => kat_id === this.record()!.kat_id),
  );
  protected readonly people = computed(() => [...this.handlers, ...this.tools.users()]);
  protected readonly bearbeiter = computed(() =>
    this.handlers.filter(({ objekt_id }) => objekt_id === this.record()!.objekt_id),
  );

  protected async getRecord(): Promise<Ticket | undefined> {
    const prio = await getPrio(this.db, this.translate, '4');
    const record = this.ticketid()
      ? await storedTicket(this.db, this.ticketid())
      : newTicket(
          {
            typ: this.typ(),
            selectedItem: this.selectedItem(),
            selectedObjekt_id: this.selectedObjekt_id(),
            ref_id: this.ref_id(),
          },
          this.tools.userId(),
          standardPrio(prio),
        );
    if (!record) return undefined;
    this.prio.set(prio);
    this.katalog.set(await standardTexts(this.db));
    this.titelstandort.set(this.mstname() || (await this.nameOf(record)));
    return record;
  }

  protected override whereOf({ typ, target, objekt_id }: Ticket) {
    return whereIn(placedOn(typ ?? '', target, objekt_id));
  }

  protected photosOf({ objekt_id }: Ticket) {
    return { pfad: 'ticketbilder', objekt_id, itemid: this.selectedItem() } as const;
  }

  protected async getselectidst(id: number): Promise<void> {
    const text = this.texts().find((each) => each.id === id);
    if (text && (await this.mayReplace(this.record()!.beschreibung, this.katalog())))
      this.patch({ beschreibung: text.name });
  }

  protected changeDate(frist: string): void {
    this.patch({ frist: converttoSQLiteDatetime(frist) });
  }

  private async nameOf({ typ, target, objekt_id }: Ticket): Promise<string> {
    const element = ticketElement(typ);
    return element ? nameWhere(this.db, { typ: element.mst, id: target }, objekt_id) : '';
  }

  private configured(key: string) {
    return configuredList(this.configuration.getConfvalue(key));
  }
}
