import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';

import type { Id, SelectGroup, SelectItem } from '../../services/lists/search';
import { log } from '../../services/log';
import { DialogService } from '../dialog/dialog.service';
import { FieldButtonComponent } from '../fields/field-button.component';
import { AuswahllistePageModal } from './auswahlliste.modal';

/** Field for one entry out of a long list, flat or in groups, that is searched in a dialog. */
@Component({
  selector: 'tarvo-select',
  imports: [FieldButtonComponent],
  template: `
    <field-button
      [text]="shown()"
      [label]="label() || headerText()"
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
  /** Said by screen readers before the text; without it, the dialog's title is. */
  readonly label = input('');
  readonly farbe = input('dark');
  readonly istdisable = input(false);

  /** The chosen id, 0 after clearing. */
  readonly do = output<Id>();

  /** What the user did here since the owner's text last changed. */
  private readonly done = linkedSignal<string, { id?: Id; text?: string; cleared?: true }>({
    source: this.itemText,
    computation: () => ({}),
  });
  /** The owner's id decides: it may have kept its old choice, or have gone back to it. */
  protected readonly shown = computed(() => {
    const { id, text = '', cleared } = this.done();
    const held = this.scopevariable();
    if (cleared && !held) return '';
    return (String(id) === String(held) && text) || this.itemText();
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
    this.done.set({ id: choice.elementid, text: choice.elementname });
    this.do.emit(choice.elementid);
  }

  protected deleteelement(): void {
    this.done.update((done) => ({ ...done, cleared: true }));
    this.do.emit(0);
  }
}
