import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  Component,
  computed,
  contentChild,
  input,
  linkedSignal,
  output,
  signal,
  type TemplateRef,
  untracked,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircle, chevronDown, chevronUp } from 'ionicons/icons';

import { VirtualForDirective } from '../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/virtual-list/virtual-list.component';
import {
  around,
  findLowest,
  isSame,
  keyOf,
  type MenuNode,
  menuLines,
  type Search,
} from '../../services/evaluation/tree/nodes';
import { MenuHeadComponent } from './menu-head.component';

addIcons({ alertCircle, chevronDown, chevronUp });

/** How a level folds: one of its nodes is open at a time, or as many as the user likes. */
export type Fold = 'one' | 'any';

/**
 * The menu of a `menu-pane`: the parts of what is worked through, and what they lie in, in their
 * colours. The content goes into its head, a paragraph below that, and a template to the end of each
 * line:
 *
 *     <side-menu menu typ="raum" [nodes]="nodes()" [current]="node()" [isPart]="isRoom" (choose)="…">
 *       <ng-template #buttons let-node><button>…</button></ng-template>
 *     </side-menu>
 */
@Component({
  selector: 'side-menu',
  imports: [
    IonIcon,
    MenuHeadComponent,
    NgTemplateOutlet,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  templateUrl: './side-menu.component.html',
  styleUrl: './side-menu.component.css',
})
export class SideMenuComponent<Node extends MenuNode> {
  /** What it lists: one of `MENUS`. */
  readonly typ = input.required<string>();
  readonly nodes = input.required<readonly Node[]>();
  /** The one in hand. */
  readonly current = input<MenuNode>();
  /** Can it be chosen? */
  readonly isPart = input.required<(node: Node) => unknown>();
  readonly icon = input<(node: Node) => string>();
  /** Has what the parts lie in a colour too? */
  readonly marksGroups = input(true);
  /** By level, from the top; what lies deeper is always open. */
  readonly folds = input<readonly Fold[]>([]);
  readonly search = input<Search<Node>>(findLowest);
  /** A search shows all that it finds, whatever is folded. */
  readonly searchUnfolds = input(true);

  readonly choose = output<Node>();

  protected readonly buttons = contentChild<TemplateRef<unknown>>('buttons');
  protected readonly nurunfertigek = signal(false);
  protected readonly filtertext = signal('');
  private readonly path = computed(
    () => {
      const path = around(this.nodes(), this.current());
      // a part that a search has found can lie in what the user had closed
      return this.searchUnfolds() ? path : path.filter((node) => this.folding(node));
    },
    { equal: (a, b) => `${a.map(keyOf)}` === `${b.map(keyOf)}` },
  );
  /** It is open until the user opens something else. */
  private readonly open = linkedSignal<readonly Node[], readonly Node[]>({
    source: this.path,
    computation: (path, before) =>
      path.reduce((open, node) => this.withOpen(open, node), before?.value ?? []),
  });
  protected readonly lines = computed(() =>
    menuLines(this.nodes(), {
      text: this.filtertext(),
      pending: this.nurunfertigek(),
      isOpen: (node) => !this.canFold(node) || this.isOpen(node),
      search: this.search(),
    }),
  );
  protected readonly keyOf = keyOf;

  private readonly list = viewChild.required<VirtualListComponent<Node>>(VirtualListComponent);

  constructor() {
    afterRenderEffect(() => {
      // also once a search has ended
      this.filtertext();
      if (!this.current()) return;
      const current = untracked(this.lines).find((node) => this.isCurrent(node));
      if (current) untracked(() => this.list().reveal(current));
    });
  }

  protected canFold(node: Node): boolean {
    return !(this.searchUnfolds() && this.filtertext()) && !!this.folding(node);
  }

  private folding(node: Node): Fold | undefined {
    return this.isPart()(node) ? undefined : this.folds()[node.level - 1];
  }

  protected isOpen(node: Node): boolean {
    return this.open().some((each) => isSame(each, node));
  }

  protected isCurrent(node: Node): boolean {
    return isSame(node, this.current());
  }

  protected toggle(node: Node): void {
    this.open.update((open) =>
      this.isOpen(node) ? open.filter((each) => !isSame(each, node)) : this.withOpen(open, node),
    );
  }

  private withOpen(open: readonly Node[], node: Node): Node[] {
    const stays = (each: Node) => each.level !== node.level || this.folding(each) === 'any';
    return [...open.filter(stays), node];
  }
}
