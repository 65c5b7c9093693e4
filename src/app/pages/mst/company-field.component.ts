/*
 * Shows the company of a record: admins get a list to choose from, others the same text in a fixed
 * field. The parent owns the id. A pick is only emitted through `getadressid`, and the shown text
 * follows once the parent passes the new `adress_id` back in.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { FixedFieldComponent } from '../../components/fields/fixed-field.component';
import { withStored } from '../../components/fields/stored-choice';
import { AuswahlfeldhelperComponent } from '../../components/select/auswahlfeldhelper.component';
import { ToolsService } from '../../services/state/tools.service';
import type { getAdressen } from '../record/people';

/** The company that has the job, for a form with the class `fields`. */
@Component({
  selector: 'company-field',
  imports: [AuswahlfeldhelperComponent, FixedFieldComponent, TranslatePipe],
  template: `
    <h2 class="section">{{ 'GENERAL.FM.addresscompany' | translate }}</h2>
    @if (isAdmin()) {
      <h2>{{ 'GENERAL.FM.company' | translate }}</h2>
      <tarvo-select
        [farbe]="farbe()"
        [label]="'GENERAL.FM.company' | translate"
        [headerText]="'GENERAL.FM.selectaddress' | translate"
        [items]="choices()"
        [itemText]="chosen() ?? ('GENERAL.FM.selectaddress' | translate)"
        [scopevariable]="adress_id() ?? 0"
        (do)="getadressid.emit(+$event)"
      />
    } @else {
      <fixed-field [name]="'GENERAL.FM.company' | translate" [value]="chosen() ?? ''" />
    }
  `,
  styles: `
    :host {
      display: block;
    }
    .section {
      margin-top: 24px;
      font-size: 1.25rem;
    }
  `,
})
export class CompanyFieldComponent {
  protected readonly isAdmin = inject(ToolsService).isAdmin;

  readonly farbe = input('mst');
  readonly adressen = input.required<Awaited<ReturnType<typeof getAdressen>>>();
  readonly adress_id = input.required<number | null>();
  readonly getadressid = output<number>();

  /**
   * Ids become numbers here because `chosen` compares them strictly with `adress_id`; an id left
   * as "12" would never match 12.
   */
  protected readonly choices = withStored(this.adressen, this.adress_id, (id, text) => ({
    id: Number(id),
    text,
    beschsuche: text,
  }));
  /**
   * Undefined while no choice has the id, as with null. The template then falls back to the prompt
   * in the list, or to an empty text in the fixed field.
   */
  protected readonly chosen = computed(
    () => this.choices().find(({ id }) => id === this.adress_id())?.text,
  );
}
