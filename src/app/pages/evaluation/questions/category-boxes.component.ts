import { Component, inject, input, type Signal } from '@angular/core';

import { OverlaysService } from '../../../services/screen/overlays.service';
import { CategoriesComponent, type Kategorie } from './categories.component';

type Level = 1 | 2 | 3;

/** Where the user is among categories of three levels. */
interface Steps {
  readonly lists: Readonly<Record<Level, Signal<readonly Kategorie[]>>>;
  /** The place of the category in the list of its level. */
  index(level: Level): number;
  changekat(level: Level, id: number, komp?: number): Promise<void>;
}

/** The three levels of categories that are asked about, one category of each at a time. */
@Component({
  selector: 'category-boxes',
  imports: [CategoriesComponent],
  template: `
    @for (level of LEVELS; track level) {
      <cat-box
        [class.stays]="level === 3"
        [level]="level"
        [kategorien]="categories().lists[level]()"
        [value]="categories().index(level)"
        (do)="changekat(level, $event)"
      />
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    /* The way to the next category is always at hand. */
    .stays {
      position: sticky;
      top: 0;
      z-index: 4;
      border-bottom: 1px solid var(--ion-border-color);
    }
  `,
})
export class CategoryBoxesComponent {
  private readonly overlays = inject(OverlaysService);

  readonly categories = input.required<Steps>();

  protected readonly LEVELS = [1, 2, 3] as const;

  protected changekat(level: Level, { id, komp }: Pick<Kategorie, 'id' | 'komp'>): void {
    void this.overlays.stored(() => this.categories().changekat(level, id, komp));
  }
}
