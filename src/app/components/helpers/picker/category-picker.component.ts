import { Component, computed, inject, input, linkedSignal, output, resource } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { sql } from 'kysely';

import { DbService } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import { SelectComponent } from '../select/select.component';
import type { Id } from '../such-liste/rows';
import { type Category, regisCode } from './category-tree';

export interface Classified {
  readonly tech_id: number;
  /** Empty for what the category gives. */
  readonly regisfacid: string;
}

/**
 * Category group, category and, where the account uses it, REGIS code of a record, for a form with
 * the class `fields`. It says only what the user chose; what is set by code it shows.
 */
@Component({
  selector: 'category-picker',
  imports: [SelectComponent, TranslatePipe],
  template: `
    <h2>{{ 'GENERAL.GENERAL.category' | translate }}</h2>
    <single-select
      textfeld="name"
      [items]="groups()"
      [scopevariable]="group()"
      [headerText]="'GENERAL.GENERAL.categories' | translate"
      [nullauswahl]="false"
      [istdisable]="disabled()"
      (do)="takeGroup($event)"
    />
    @if (group()) {
      <h2>{{ 'GENERAL.GENERAL.category2' | translate }}</h2>
      <single-select
        textfeld="name"
        [items]="categories()"
        [scopevariable]="tech_id()"
        [headerText]="'GENERAL.GENERAL.categories' | translate"
        [nullauswahl]="false"
        [istdisable]="disabled()"
        (do)="take($event)"
      />
    }
    @if (regis() && group() && tech_id()) {
      <h2>{{ 'GENERAL.GENERAL.regiscat' | translate }}</h2>
      <single-select
        textfeld="bezeichnung"
        [items]="codes()"
        [scopevariable]="code()"
        [headerText]="'GENERAL.GENERAL.regiscat' | translate"
        [nullauswahl]="false"
        [istdisable]="disabled()"
        (do)="chosen.emit({ tech_id: tech_id(), regisfacid: '' + $event })"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class CategoryPickerComponent {
  private readonly db = inject(DbService);

  /** Those that the kind of record can have, from the groups downwards. */
  readonly kategorien = input.required<readonly Category[]>();
  readonly tech_id = input.required<number>();
  readonly regisfacid = input<string | null>('');
  /** The record has a REGIS code. */
  readonly regis = input(false);
  readonly disabled = input(false);

  readonly chosen = output<Classified>();

  private readonly category = computed(() =>
    this.kategorien().find(({ id }) => id === this.tech_id()),
  );
  /** A category brings its group; without one the chosen group stays. */
  protected readonly group = linkedSignal<number | undefined, number>({
    source: () => (this.tech_id() ? (this.category()?.ref ?? 0) : undefined),
    computation: (ref, previous) => ref ?? previous?.value ?? 0,
  });
  protected readonly groups = computed(() => this.kategorien().filter(({ level }) => level === 2));
  protected readonly categories = computed(() =>
    this.kategorien().filter(({ ref }) => ref === this.group()),
  );

  protected readonly code = computed(() => regisCode(this.category(), this.regisfacid()));
  private readonly regisRows = resource({
    params: () => (this.regis() ? regisCode(this.category(), '') : '') || undefined,
    loader: ({ params }) => regisChoices(this.db, params),
  });
  protected readonly codes = computed(() =>
    this.regisRows.hasValue() ? this.regisRows.value() : [],
  );

  protected takeGroup(id: Id): void {
    if (id === this.group()) return;
    this.group.set(Number(id));
    this.chosen.emit({ tech_id: 0, regisfacid: '' });
  }

  protected take(id: Id): void {
    if (id !== this.tech_id()) this.chosen.emit({ tech_id: Number(id), regisfacid: '' });
  }
}

/** The REGIS codes that begin like the category's name, indented by their level. */
async function regisChoices(
  db: DbService,
  prefix: string,
): Promise<{ id: string; bezeichnung: string }[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_regis')
      .select(['regisfacid', 'bezeichnung', 'level'])
      .where(sql<boolean>`substr(regisfacid, 1, ${prefix.length}) = ${prefix} COLLATE NOCASE`)
      .orderBy('regisfacid'),
  );
  return rows.map(({ regisfacid, bezeichnung, level }) => ({
    id: regisfacid ?? '',
    bezeichnung: '--'.repeat(Math.max(0, level - 3)) + (bezeichnung ?? ''),
  }));
}
