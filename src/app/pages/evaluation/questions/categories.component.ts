import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronBack, chevronForward } from 'ionicons/icons';

import type { TrafficLight } from '../../../services/evaluation/counts/traffic-light';
import { ToolsService } from '../../../services/state/tools.service';

addIcons({ chevronBack, chevronForward });

/** A category as the pages of evaluations keep it. */
export interface Kategorie {
  readonly id: number;
  name: string;
  /** The name it got in this check, in square brackets. */
  dname?: string;
  cls: TrafficLight;
  /** -1, or the duplicate of the category. */
  readonly komp?: number;
  /** 1 for a duplicate made on the device. */
  readonly app?: number;
  mn?: number;
  /** Number of its duplicates. */
  ndup?: number;
}

export type KategorieStep = Pick<Kategorie, 'id' | 'komp' | 'app' | 'mn' | 'ndup'> & {
  /** The user chose it, as opposed to the page itself. */
  direkt: true;
};

/**
 * One level of categories, one of them at a time, with arrows to its neighbours:
 *
 *     <cat-box [kategorien]="k2()" [value]="index2()" [level]="2" (do)="changekat2($event)" />
 *
 * The page need not follow the steps; what it hands over anew moves the carousel to `value`.
 */
@Component({
  selector: 'cat-box',
  imports: [IonIcon, TranslatePipe],
  template: `
    @if (shown(); as kategorie) {
      <button
        [class.gone]="index() === 0"
        [attr.aria-label]="'HELPERS.CATEGORIES.previous' | translate"
        (click)="step(-1)"
      >
        <ion-icon name="chevron-back" />
      </button>
      <span class="marker" [class]="kategorie.cls"></span>
      <strong>{{ kategorie.name }} {{ kategorie.dname }}</strong>
      <button
        [class.gone]="index() === kategorien().length - 1"
        [attr.aria-label]="'HELPERS.CATEGORIES.next' | translate"
        (click)="step(1)"
      >
        <ion-icon name="chevron-forward" />
      </button>
    } @else {
      <p>{{ 'GENERAL.GENERAL.nocategory' | translate }}</p>
    }
  `,
  styleUrl: './categories.component.css',
  host: {
    '[class]': '"level" + level()',
    '[class.tablet]': 'isTabletiPad()',
  },
})
export class CategoriesComponent {
  readonly kategorien = input.required<readonly Kategorie[]>();
  /** Position of the category to show. */
  readonly value = input(0);
  /** 1 to 3. */
  readonly level = input<number | string>(1);

  readonly do = output<KategorieStep>();

  protected readonly isTabletiPad = inject(ToolsService).isTabletiPad;
  protected readonly index = linkedSignal(() => {
    this.kategorien();
    return this.value();
  });
  protected readonly shown = computed(() => this.kategorien()[this.index()]);

  protected step(by: 1 | -1): void {
    const next = this.kategorien()[this.index() + by];
    if (!next) return;
    this.index.update((index) => index + by);
    const { id, komp, app, mn, ndup } = next;
    this.do.emit({ id, komp, app, mn, ndup, direkt: true });
  }
}
