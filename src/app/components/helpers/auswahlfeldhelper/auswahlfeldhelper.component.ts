import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';

import { log } from '../../../services/tools/log';
import { DialogService } from '../../dialog/dialog.service';
import { AuswahllistePageModal } from '../../modals/auswahlliste/auswahlliste.modal';
import { FieldButtonComponent } from '../feld/field-button.component';
import type { Id, SelectGroup, SelectItem } from '../such-liste/rows';

/** Field for one entry out of a long list, flat or in groups, that is searched in a dialog. */
@Component({
  selector: 'tarvo-select',
  imports: [FieldButtonComponent],
  template: `
    <field-button
      [text]="shown()"
      [label]="headerText()"
      [pale]="scopevariable() === 0"
      [disabled]="istdisable()"
      [clearable]="true"
      (open)="selectElement()"
      (clear)="deleteelement()"
    />
  `,
})
export class AuswahlfeldhelperComponent {
  private readonly dialogs = inject(DialogService);

  readonly items = input<readonly SelectItem[] | readonly SelectGroup[]>([]);
  /** The items are groups, their entries in `besch`. */
  readonly groupSelect = input(false);
  readonly itemText = input('');
  /** Id of the current choice; 0 dims the text. */
  readonly scopevariable = input<Id>(0);
  readonly headerText = input('');
  readonly farbe = input('dark');
  readonly istdisable = input(false);

  /** The chosen id, 0 after clearing. */
  readonly do = output<Id>();

  /** The owner's text counts again when it changes, or when the owner drops the choice. */
  private readonly text = linkedSignal<
    { itemText: string; none: boolean },
    { value: string; cleared: boolean }
  >({
    source: () => ({ itemText: this.itemText(), none: !this.scopevariable() }),
    computation: ({ itemText, none }, before) =>
      before?.source.itemText === itemText && (!none || before.value.cleared)
        ? before.value
        : { value: itemText, cleared: false },
  });
  /** An owner that keeps its choice after the cross goes on showing it. */
  protected readonly shown = computed(() => {
    const { value, cleared } = this.text();
    return cleared && !this.scopevariable() ? '' : value;
  });

  protected async selectElement(): Promise<void> {
    const choice = await this.dialogs.openDialog(AuswahllistePageModal, {
      headertext: this.headerText(),
      items: this.items(),
      groupSelect: this.groupSelect(),
      farbe: this.farbe(),
    });
    log('tarvo-select', choice);
    if (!choice || choice.elementid === '') return;
    this.text.set({ value: choice.elementname, cleared: false });
    this.do.emit(choice.elementid);
  }

  protected deleteelement(): void {
    this.text.update(({ value }) => ({ value, cleared: true }));
    this.do.emit(0);
  }
}
