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
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  add,
  addCircleOutline,
  businessOutline,
  chevronDown,
  chevronUp,
  folderOutline,
  homeOutline,
  layersOutline,
  settingsOutline,
  swapHorizontal,
} from 'ionicons/icons';

import { VirtualForDirective } from '../../components/helpers/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/helpers/virtual-list/virtual-list.component';
import { contents, isSame, keyOf, listed, pathTo } from '../../services/evaluation/nodes';
import { Walk } from '../../services/evaluation/walk';
import type { TreeNode } from '../../services/places/tree-node';
import { MenuHeadComponent } from '../classes/menu-head.component';

addIcons({ add, addCircleOutline, businessOutline, chevronDown, chevronUp, folderOutline });
addIcons({ homeOutline, layersOutline, settingsOutline, swapHorizontal });

const TEXTS = {
  raum: {
    join: 'GENERAL.FM.selectroom',
    create: 'GENERAL.FM.createroom',
    exchange: 'GENERAL.FM.exchangeroom',
    icons: ['business-outline', 'layers-outline', 'home-outline'],
  },
  anlage: {
    join: 'ANLAGEN.selectunit',
    create: 'ANLAGEN.createunit',
    exchange: 'ANLAGEN.exchangeunit',
    icons: ['business-outline', 'folder-outline', 'settings-outline'],
  },
};

/** The elements of a check in the building that is open, in their colours. */
@Component({
  selector: 'tree-menu',
  imports: [
    IonButton,
    IonButtons,
    IonIcon,
    MenuHeadComponent,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  templateUrl: './tree-menu.component.html',
  styleUrl: './tree-menu.component.css',
})
export class TreeMenuComponent {
  protected readonly walk = inject<Walk>(Walk);

  readonly typ = input.required<keyof typeof TEXTS>();
  /** Other elements of the object can join. */
  readonly joins = input(false);
  /** Elements can be made in each building. */
  readonly creates = input(false);
  /** Each element can give way to another one. */
  readonly exchanges = input(false);

  readonly choose = output<TreeNode>();
  readonly getElement = output();
  readonly addElement = output<TreeNode>();
  readonly exchangeElement = output<TreeNode>();

  protected readonly menu = computed(() => TEXTS[this.typ()]);
  protected readonly nurunfertigek = signal(false);
  protected readonly filtertext = signal('');
  private readonly building = computed(() => {
    const nodes = this.walk.itemList();
    const node = this.walk.shown()?.node;
    const inside = contents(nodes);
    const full = nodes.filter((each) => each.level === 1 && inside(each).length);
    const open = node ? pathTo(nodes, node)[0] : full.length === 1 && full[0];
    return open ? keyOf(open) : undefined;
  });
  /** That of the element in hand, until the user opens another one. */
  private readonly openGroup = linkedSignal(() => this.building());
  protected readonly nodes = computed(() =>
    listed(this.walk.itemList(), {
      text: this.filtertext(),
      pending: this.nurunfertigek(),
      isOpen: (node) => node.level > 1 || this.isOpen(node),
    }),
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

  protected isOpen(node: TreeNode): boolean {
    return keyOf(node) === this.openGroup();
  }

  protected isCurrent(node: TreeNode): boolean {
    return isSame(node, this.walk.shown()?.node);
  }

  protected toggleGroup(node: TreeNode): void {
    this.openGroup.set(this.isOpen(node) ? undefined : keyOf(node));
  }
}
