import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  Component,
  computed,
  inject,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle, chevronDown, chevronUp } from 'ionicons/icons';

import { VirtualForDirective } from '../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/virtual-list/virtual-list.component';
import type { CategoryNode } from '../../services/evaluation/categories/category-list';
import { isSame, keyOf, menuLines, pathTo } from '../../services/evaluation/tree/nodes';
import { Walk } from '../../services/evaluation/walk/walk';
import { MenuHeadComponent } from './menu-head.component';

addIcons({ alertCircle, chevronDown, chevronUp });

/** The categories of a check and their duplicates, in their colours. One of the first level is open. */
@Component({
  selector: 'category-menu',
  imports: [
    IonIcon,
    MenuHeadComponent,
    NgTemplateOutlet,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  template: `
    <menu-head
      typ="kategorie"
      [empty]="!nodes().length"
      [(nurunfertigek)]="nurunfertigek"
      [(filtertext)]="filtertext"
    />
    <virtual-list>
      <div
        *virtualFor="let node of nodes(); key: keyOf"
        class="row level{{ node.level }}"
        [class.group]="node.level < 3"
      >
        @if (node.level === 1) {
          <button
            type="button"
            class="name"
            [attr.aria-expanded]="isOpen(node)"
            (click)="open.set(isOpen(node) ? undefined : keyOf(node))"
          >
            <span class="marker" [class]="node.cls"></span>
            <span>{{ node.name }}</span>
            <ng-container [ngTemplateOutlet]="node.lacks ? lacks : null" />
            <ion-icon [name]="isOpen(node) ? 'chevron-up' : 'chevron-down'" aria-hidden="true" />
          </button>
        } @else if (node.level === 2) {
          <h3 class="name">
            <span class="marker" [class]="node.cls"></span>
            <span>{{ node.name }}</span>
            <ng-container [ngTemplateOutlet]="node.lacks ? lacks : null" />
          </h3>
        } @else {
          <button
            type="button"
            class="name"
            [class.current]="isCurrent(node)"
            [attr.aria-current]="isCurrent(node)"
            (click)="choose.emit(node)"
          >
            <span class="marker" [class]="node.cls"></span>
            <span>{{ node.name }} {{ node.dname }}</span>
            <ng-container [ngTemplateOutlet]="node.lacks ? lacks : null" />
          </button>
        }
      </div>
    </virtual-list>
    <ng-template #lacks>
      <ion-icon
        class="lacks"
        name="alert-circle"
        color="danger"
        [attr.aria-label]="'QS.lacks' | translate"
      />
    </ng-template>
  `,
  styleUrl: './tree-menu.component.css',
})
export class CategoryMenuComponent {
  private readonly walk = inject<Walk<CategoryNode>>(Walk);

  readonly choose = output<CategoryNode>();

  protected readonly nurunfertigek = signal(false);
  protected readonly filtertext = signal('');
  private readonly around = computed((): string | undefined => {
    const node = this.walk.shown()?.node;
    const top = node && pathTo(this.walk.itemList(), node).at(0);
    return top && keyOf(top);
  });
  /** That of the category in hand, until the user opens another one. */
  protected readonly open = linkedSignal(() => this.around());
  protected readonly nodes = computed(() =>
    menuLines(this.walk.itemList(), {
      text: this.filtertext(),
      pending: this.nurunfertigek(),
      isOpen: (node) => node.level > 1 || this.isOpen(node),
    }),
  );
  protected readonly keyOf = keyOf;

  private readonly list =
    viewChild.required<VirtualListComponent<CategoryNode>>(VirtualListComponent);

  constructor() {
    afterRenderEffect(() => {
      // also once a search has ended
      this.filtertext();
      this.walk.shown();
      const current = untracked(this.nodes).find((node) => this.isCurrent(node));
      if (current) untracked(() => this.list().reveal(current));
    });
  }

  protected isOpen(node: CategoryNode): boolean {
    return keyOf(node) === this.open();
  }

  protected isCurrent(node: CategoryNode): boolean {
    return isSame(node, this.walk.shown()?.node);
  }
}
