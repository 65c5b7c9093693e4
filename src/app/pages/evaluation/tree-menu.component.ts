import { Component, computed, inject, input, output } from '@angular/core';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, repeat } from 'ionicons/icons';

import { findElements, holdingElements } from '../../services/evaluation/tree/nodes';
import type { TreeNode } from '../../services/evaluation/tree/tree-node';
import { elementsIn } from '../../services/evaluation/walk/element-check';
import { Walk } from '../../services/evaluation/walk/walk';
import { ELEMENT_ICONS } from '../menu/element-icons';
import { type Fold, SideMenuComponent } from '../menu/side-menu.component';

addIcons({ addCircleOutline, repeat });

const { objekt, gebaeude, etage, ordner, raum, anlage, teil } = ELEMENT_ICONS;

interface Menu {
  /** By level, from the top. */
  readonly icons: readonly string[];
  readonly join?: string;
  readonly exchange?: string;
  /** By the level of what something new can be made in. */
  readonly create?: Readonly<Record<number, string>>;
}

const ANLAGEN = {
  icons: [gebaeude, ordner, anlage, teil],
  join: 'ANLAGEN.selectunit',
  exchange: 'ANLAGEN.exchangeunit',
  create: { 1: 'ANLAGEN.createunit' },
};

const MENUS = {
  raum: {
    icons: [gebaeude, etage, raum],
    join: 'GENERAL.FM.selectroom',
    exchange: 'GENERAL.FM.exchangeroom',
    create: { 1: 'GENERAL.FM.createroom' },
  },
  anlage: ANLAGEN,
  /** With their components. */
  technik: { ...ANLAGEN, create: { ...ANLAGEN.create, 3: 'ANLAGEN.addcomponent' } },
  gebaeude: { icons: [gebaeude] },
  objekt: { icons: [objekt] },
} satisfies Record<string, Menu>;

/**
 * The elements of a check in their colours. Each kind of tree has its texts and icons here; which of
 * its nodes can be chosen is told by their `itemtyp`.
 */
@Component({
  selector: 'tree-menu',
  imports: [IonButton, IonButtons, IonIcon, SideMenuComponent, TranslatePipe],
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

  /** A building without elements is of use only where something can be made in it. */
  protected readonly nodes = computed(() => {
    const nodes = this.walk.itemList();
    return this.creates() ? nodes : holdingElements(nodes);
  });
  protected readonly findElements = findElements;
  protected readonly menu = computed((): Menu => MENUS[this.typ()]);
  protected readonly icon = ({ level }: TreeNode) => this.menu().icons[level - 1];
  protected readonly isElement = ({ itemtyp }: TreeNode) => itemtyp;
  /** Nothing takes part yet. */
  protected readonly begins = computed(
    () => this.joins() && !elementsIn(this.walk.itemList()).length,
  );
}
