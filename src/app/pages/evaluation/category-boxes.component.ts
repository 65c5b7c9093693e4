import { Component, inject } from '@angular/core';

import { CategoriesComponent } from '../../components/helpers/kategorien/categories.component';
import { CategorySteps } from '../../services/evaluation/category-steps';
import { OverlaysService } from '../../services/tools/overlays.service';

/** The three levels of categories that an element is asked about, one category of each at a time. */
@Component({
  selector: 'category-boxes',
  imports: [CategoriesComponent],
  template: `
    @for (level of LEVELS; track level) {
      <cat-box
        [level]="level"
        [kategorien]="categories.lists[level]()"
        [value]="categories.index(level)"
        (do)="changekat(level, $event.id)"
      />
    }
  `,
})
export class CategoryBoxesComponent {
  protected readonly categories = inject(CategorySteps);
  private readonly overlays = inject(OverlaysService);

  protected readonly LEVELS = [1, 2, 3] as const;

  protected changekat(level: 1 | 2 | 3, id: number): void {
    void this.overlays.stored(() => this.categories.changekat(level, id));
  }
}
