import {
  afterRenderEffect,
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  addCircleOutline,
  businessOutline,
  chevronDown,
  chevronUp,
  cogOutline,
  folderOutline,
  homeOutline,
  layersOutline,
  repeat,
  settingsOutline,
} from 'ionicons/icons';

import { VirtualForDirective } from '../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/virtual-list/virtual-list.component';
import { around, isSame, keyOf, menuLines } from '../../services/evaluation/tree/nodes';
import type { TreeNode } from '../../services/evaluation/tree/tree-node';
import { elementsIn } from '../../services/evaluation/walk/element-check';
import { Walk } from '../../services/evaluation/walk/walk';
import { MenuHeadComponent } from './menu-head.component';

addIcons({ addCircleOutline, businessOutline, chevronDown, chevronUp, folderOutline });
addIcons({ cogOutline, homeOutline, layersOutline, repeat, settingsOutline });

interface Menu {
  /** By level, from the top. */
  readonly icons: readonly string[];
  readonly join?: string;
  readonly exchange?: string;
  /** By the level of what something new can be made in. */
  readonly create?: Readonly<Record<number, string>>;
}

const ANLAGEN = {
  icons: ['business-outline', 'folder-outline', 'settings-outline', 'cog-outline'],
  join: 'ANLAGEN.selectunit',
  exchange: 'ANLAGEN.exchangeunit',
  create: { 1: 'ANLAGEN.createunit' },
};

const MENUS = {
  raum: {
    icons: ['business-outline', 'layers-outline', 'home-outline'],
    join: 'GENERAL.FM.selectroom',
    exchange: 'GENERAL.FM.exchangeroom',
    create: { 1: 'GENERAL.FM.createroom' },
  },
  anlage: ANLAGEN,
  /** With their components. */
  technik: { ...ANLAGEN, create: { ...ANLAGEN.create, 3: 'ANLAGEN.addcomponent' } },
  gebaeude: { icons: ['business-outline'] },
  objekt: { icons: ['home-outline'] },
} satisfies Record<string, Menu>;

/** How a level folds: one of its nodes is open at a time, or as many as the user likes. */
type Fold = 'one' | 'any';

/**
 * The elements of a check in their colours. Each kind of tree has its texts and icons here; which of
 * its nodes can be chosen is told by their `itemtyp`.
 */
@Component({
  selector: 'tree-menu',
  imports: [
    IonButton,
    IonButtons,
    IonIcon,
    MenuHeadComponent,
    NgTemplateOutlet,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  templateUrl: './tree-menu.component.html',
  styleUrl: './tree-menu.component.css',
})
export class TreeMenuComponent {
  protected readonly walk = inject<Walk>(Walk);

  readonly typ = input.required<keyof typeof MENUS>();
  /** By level, from the top; what lies deeper is always open. */
  readonly folds = input<readonly Fold[]>(['one']);
  /** Other elements of the object can join. */
  readonly joins = input(false);
  /** New elements can be made, in each building or wherever else their kind allows it. */
  readonly creates = input(false);
  /** Each element can give way to another one. */
  readonly exchanges = input(false);

  readonly choose = output<TreeNode>();
  readonly getElement = output();
  readonly addElement = output<TreeNode>();
  readonly exchangeElement = output<TreeNode>();

  protected readonly menu = computed((): Menu => MENUS[this.typ()]);
  protected readonly nurunfertigek = signal(false);
  protected readonly filtertext = signal('');
  private readonly path = computed(() => around(this.walk.itemList(), this.walk.shown()?.node), {
    equal: (a, b) => `${a.map(keyOf)}` === `${b.map(keyOf)}`,
  });
  /** It is open until the user opens something else. */
  private readonly open = linkedSignal<readonly TreeNode[], readonly TreeNode[]>({
    source: this.path,
    computation: (path, before) =>
      path.reduce((open, node) => this.withOpen(open, node), before?.value ?? []),
  });
  protected readonly nodes = computed(() =>
    menuLines(this.walk.itemList(), {
      text: this.filtertext(),
      pending: this.nurunfertigek(),
      isOpen: (node) => !this.canFold(node) || this.isOpen(node),
    }),
  );
  /** Nothing takes part yet. */
  protected readonly begins = computed(
    () => this.joins() && !elementsIn(this.walk.itemList()).length,
  );
  protected readonly keyOf = keyOf;

  private readonly list = viewChild.required<VirtualListComponent<TreeNode>>(VirtualListComponent);

  constructor() {
    afterRenderEffect(() => {
      // also once a search has ended
      this.filtertext();
      if (!this.walk.shown()) return;
      const current = untracked(this.nodes).find((node) => this.isCurrent(node));
      if (current) untracked(() => this.list().reveal(current));
    });
  }

  /** A search shows all that it finds. */
  protected canFold(node: TreeNode): boolean {
    return !this.filtertext() && !!this.folding(node);
  }

  private folding(node: TreeNode): Fold | undefined {
    return node.itemtyp ? undefined : this.folds()[node.level - 1];
  }

  protected isOpen(node: TreeNode): boolean {
    return this.open().some((each) => isSame(each, node));
  }

  protected isCurrent(node: TreeNode): boolean {
    return isSame(node, this.walk.shown()?.node);
  }

  protected toggleGroup(node: TreeNode): void {
    this.open.update((open) =>
      this.isOpen(node) ? open.filter((each) => !isSame(each, node)) : this.withOpen(open, node),
    );
  }

  private withOpen(open: readonly TreeNode[], node: TreeNode): TreeNode[] {
    const stays = (each: TreeNode) => each.level !== node.level || this.folding(each) === 'any';
    return [...open.filter(stays), node];
  }
}
