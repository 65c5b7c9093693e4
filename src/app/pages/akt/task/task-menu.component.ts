import {
  afterRenderEffect,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import {
  barcodeOutline,
  businessOutline,
  cogOutline,
  folderOutline,
  homeOutline,
  layersOutline,
  settingsOutline,
} from 'ionicons/icons';

import { VirtualForDirective } from '../../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../../components/virtual-list/virtual-list.component';
import type { TrafficLight } from '../../../services/evaluation/counts/traffic-light';
import { MenuHeadComponent } from '../../menu/menu-head.component';
import { type TaskElementKind, elementKey, rollUp, type TaskElement } from './elements';
import { TaskStore } from './task.store';
import { type TaskNode, treeOf, visible } from './tree';

addIcons({ barcodeOutline, businessOutline, cogOutline, folderOutline });
addIcons({ homeOutline, layersOutline, settingsOutline });

const ICONS: Readonly<Record<TaskNode['typ'], string>> = {
  objekt: 'home-outline',
  gebaeude: 'business-outline',
  etage: 'layers-outline',
  ordner: 'folder-outline',
  raum: 'home-outline',
  anlage: 'settings-outline',
  teil: 'cog-outline',
  equipment: 'barcode-outline',
};

/** The elements of a task in their colours. */
@Component({
  selector: 'task-menu',
  imports: [IonIcon, MenuHeadComponent, VirtualForDirective, VirtualListComponent],
  template: `
    <menu-head
      [typ]="typ()"
      [empty]="!!store.task() && !nodes().length"
      [(nurunfertigek)]="nurunfertigek"
      [(filtertext)]="filtertext"
    />
    <virtual-list>
      <ng-container *virtualFor="let node of nodes()">
        @if (node.element; as element) {
          <button
            type="button"
            [style.padding-inline-start.px]="12 + node.level * 16"
            [class.current]="isCurrent(element)"
            [attr.aria-current]="isCurrent(element)"
            (click)="choose.emit(element)"
          >
            <span class="marker" [class]="store.colourOf(element)"></span>
            <ion-icon [name]="ICONS[node.typ]" aria-hidden="true" />
            <span>{{ node.name }}</span>
          </button>
        } @else {
          <h3 [style.padding-inline-start.px]="12 + node.level * 16">
            @if (typ() === 'equipment') {
              <span class="marker" [class]="colourOf(node)"></span>
            }
            <ion-icon [name]="ICONS[node.typ]" aria-hidden="true" />
            <span>{{ node.name }}</span>
          </h3>
        }
      </ng-container>
    </virtual-list>
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      flex-direction: column;
      min-height: 0;
    }
    virtual-list {
      flex: 1;
    }
    h3,
    button {
      display: flex;
      align-items: center;
      gap: 10px;
      box-sizing: border-box;
      width: 100%;
      min-height: 48px;
      margin: 0;
      border: 0;
      border-bottom: 1px solid var(--ion-border-color);
      padding: 8px 12px;
      background: var(--surface);
      color: inherit;
      font: inherit;
      font-size: 1.0625rem;
      text-align: start;
      overflow-wrap: anywhere;
    }
    h3 {
      min-height: 40px;
      background: var(--ion-color-light);
      font-weight: 600;
    }
    .current {
      box-shadow: inset 6px 0 var(--ion-color-primary);
      font-weight: 700;
    }
    ion-icon {
      flex: none;
    }
  `,
})
export class TaskMenuComponent {
  protected readonly store = inject(TaskStore);

  /** What the task is about. */
  readonly typ = input.required<TaskElementKind>();

  readonly choose = output<Pick<TaskElement, 'rid' | 'typ'>>();

  protected readonly ICONS = ICONS;
  protected readonly nurunfertigek = signal(false);
  protected readonly filtertext = signal('');

  private readonly tree = computed(() => treeOf(this.store.task()?.objekte, this.typ()));
  protected readonly nodes = computed(() => {
    const isDone = ({ element }: TaskNode) => this.store.colourOf(element!) === 'gc';
    return visible(this.tree(), this.filtertext(), isDone, this.nurunfertigek());
  });

  private readonly list = viewChild.required<VirtualListComponent<TaskNode>>(VirtualListComponent);

  constructor() {
    afterRenderEffect(() => {
      // also once a search has ended
      this.filtertext();
      if (!this.store.element()) return;
      const current = untracked(this.nodes).find(
        ({ element }) => element && this.isCurrent(element),
      );
      if (current) untracked(() => this.list().reveal(current));
    });
  }

  /** Of an object or folder: that of all its equipment, shown or not. */
  protected colourOf({ children }: TaskNode): TrafficLight {
    return rollUp(children.map(({ element }) => this.store.colourOf(element!)));
  }

  protected isCurrent(element: Pick<TaskElement, 'rid' | 'typ'>): boolean {
    const current = this.store.element();
    return !!current && elementKey(current) === elementKey(element);
  }
}
