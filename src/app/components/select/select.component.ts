import { Component, computed, inject, input, output } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { LanguageService } from '../../services/language/language.service';
import type { Id } from '../../services/lists/search';
import { log } from '../../services/log';
import { DialogService } from '../dialog/dialog.service';
import { FieldButtonComponent } from '../fields/field-button.component';
import { SelectOptionenComponent } from './selectoptionen.component';

/**
 * Field for one record out of a list. It shows the record whose id is the owner's, of the same
 * kind: a text never equals a number. A choice shows once the owner has taken it.
 */
@Component({
  selector: 'single-select',
  imports: [FieldButtonComponent],
  template: `
    <field-button
      [text]="current().text"
      [label]="label() || headerText()"
      [disabled]="istdisable()"
      (open)="selectElement()"
    />
  `,
})
export class SelectComponent<Item extends { id: Id; detail?: string }> {
  private readonly dialogs = inject(DialogService);
  private readonly language = inject(LanguageService);
  private readonly translate = inject(TranslateService);

  readonly items = input<readonly Item[] | null>([]);
  /** The records' field with the text to show. */
  readonly textfeld = input<keyof Item>();
  readonly scopevariable = input<Id | null>(0);
  /** Stands for no choice; "No selection" when the owner gives none. */
  readonly defaultText = input<string>();
  /** Stands in the field without a choice, if it says something else there. */
  readonly emptyText = input('');
  /** No choice is offered too, as the first one. */
  readonly nullauswahl = input(true);
  readonly istdisable = input(false);
  readonly headerText = input('');
  /** Said by screen readers before the text; without it, the dialog's title is. */
  readonly label = input('');

  /** The confirmed id, also when it is the old one: owners run their change handling again. */
  readonly do = output<Id>();

  private readonly noChoice = computed(() => {
    this.language.selected();
    return this.defaultText() ?? this.translate.instant('GENERAL.GENERAL.noselection');
  });
  private readonly options = computed(() =>
    (this.items() ?? []).map((item) => ({
      id: item.id,
      text: this.textOf(item),
      detail: item.detail,
    })),
  );

  protected readonly current = computed(
    () =>
      this.options().find(({ id }) => id === this.scopevariable()) ?? {
        id: 0,
        text: this.emptyText() || this.noChoice(),
      },
  );

  protected async selectElement(): Promise<void> {
    const choice = await this.dialogs.openDialog(
      SelectOptionenComponent,
      {
        headertext: this.headerText(),
        items: this.options(),
        scopevariable: this.current().id,
        defaultText: this.noChoice(),
        nullauswahl: this.nullauswahl(),
      },
      { restartOnTurn: true },
    );
    log('single-select', choice);
    if (choice?.elementid === undefined) return;
    this.do.emit(choice.elementid);
  }

  private textOf(item: Item): string {
    const field = this.textfeld();
    return String((field && item[field]) ?? '') || '–';
  }
}
