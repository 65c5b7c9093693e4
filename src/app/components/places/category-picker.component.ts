import { Component, computed, inject, input, linkedSignal, output, resource } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { ChoiceFieldComponent } from '../fields/choice-field.component';
import { type Category, regisChoices, regisCode } from './category-tree';

interface Classified {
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
  imports: [ChoiceFieldComponent, TranslatePipe],
  template: `
    @let title = 'GENERAL.GENERAL.categories' | translate;
    <choice-field
      [name]="'GENERAL.GENERAL.category' | translate"
      [title]="title"
      [items]="groups()"
      [value]="group()"
      [fixed]="fixed()"
      (chosen)="takeGroup(+$event)"
    />
    @if (group()) {
      <choice-field
        [name]="'GENERAL.GENERAL.category2' | translate"
        [title]="title"
        [items]="categories()"
        [value]="tech_id()"
        [fixed]="fixed()"
        (chosen)="chosen.emit({ tech_id: +$event, regisfacid: '' })"
      />
    }
    @if (regis() && group() && tech_id()) {
      <choice-field
        [name]="'GENERAL.GENERAL.regiscat' | translate"
        [items]="codes.value()"
        [value]="code()"
        [fixed]="fixed()"
        (chosen)="chosen.emit({ tech_id: tech_id(), regisfacid: '' + $event })"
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
  /** The category is only shown. */
  readonly fixed = input(false);

  readonly chosen = output<Classified>();

  private readonly category = computed(() =>
    this.kategorien().find(({ id }) => id === this.tech_id()),
  );
  /** A category brings its group; without one the chosen group stays. */
  readonly group = linkedSignal<number | undefined, number>({
    source: () => (this.tech_id() ? (this.category()?.ref ?? 0) : undefined),
    computation: (ref, previous) => ref ?? previous?.value ?? 0,
  });
  protected readonly groups = computed(() => this.kategorien().filter(({ level }) => level === 2));
  protected readonly categories = computed(() =>
    this.kategorien().filter(({ ref }) => ref === this.group()),
  );

  protected readonly code = computed(() => regisCode(this.category(), this.regisfacid()));
  protected readonly codes = resource({
    params: () => (this.regis() && this.category()) || undefined,
    loader: ({ params }) => regisChoices(this.db, params),
    defaultValue: [],
  });

  protected takeGroup(id: number): void {
    this.group.set(id);
    this.chosen.emit({ tech_id: 0, regisfacid: '' });
  }
}
