import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  effect,
  inject,
  Injector,
  input,
  model,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronDown, chevronForward, pencilOutline } from 'ionicons/icons';

import { VirtualForDirective } from '../../../components/virtual-list/virtual-for.directive';
import {
  type ListPlace,
  VirtualListComponent,
} from '../../../components/virtual-list/virtual-list.component';
import {
  byGroup,
  isRow,
  linesOf,
  type TreeFilter,
  type TreeGroup,
  type TreeRow,
} from './tree-lines';

addIcons({ chevronDown, chevronForward, pencilOutline });

export interface TreeButton<Entry> {
  /** Has to be among the icons of the page. */
  readonly icon: string;
  /** Key of what it is called. */
  readonly label: string;
  /** Only entries for which this holds have it. */
  readonly when?: (entry: Entry) => boolean;
  readonly do: (entry: Entry) => unknown;
}

/**
 * Groups that open and close over their rows, thousands of both: floors with rooms, installations
 * with components. Give it a height.
 *
 *     <tree-list
 *       [groups]="etagen()" [groupButtons]="etageButtons"
 *       [rows]="raeume()"   [rowButtons]="raumButtons"
 *       [filter]="filter()" [(open)]="open" (edit)="editRaum($event)"
 *     />
 *
 * - `groups` and `rows` come in the order in which they are shown; `parent` of a row is the id of its
 *   group. Set them anew after every change: what is open and what is read stay where they are.
 * - `filter` is undefined while nothing is searched for. A new one shows its results from the top;
 *   without one the list is again where it was left. It never opens or closes a group.
 * - `open` holds the ids of the open groups, for a page that opens one itself.
 * - A tap on a group's name opens or closes it, a tap on a row's name is `edit`. All else is buttons.
 */
@Component({
  selector: 'tree-list',
  imports: [IonIcon, NgTemplateOutlet, TranslatePipe, VirtualForDirective, VirtualListComponent],
  templateUrl: './tree-list.component.html',
  styleUrl: './tree-list.component.css',
})
export class TreeListComponent<Group extends TreeGroup, Row extends TreeRow> {
  readonly groups = input.required<readonly Group[]>();
  readonly rows = input.required<readonly Row[]>();
  readonly filter = input<TreeFilter<Group, Row>>();
  readonly groupButtons = input<readonly TreeButton<Group>[]>([]);
  readonly rowButtons = input<readonly TreeButton<Row>[]>([]);
  readonly open = model<ReadonlySet<number>>(new Set());

  readonly edit = output<Row>();

  private readonly injected = { injector: inject(Injector) };
  private readonly list = viewChild<VirtualListComponent<Group | Row>>(VirtualListComponent);
  protected readonly isRow = isRow<Group, Row>;
  /** Ids of groups and rows come from tables of their own. */
  protected readonly key = (line: Group | Row) => (isRow(line) ? -line.id : line.id);
  protected readonly byGroup = computed(() => byGroup(this.rows()));
  protected readonly lines = computed(() =>
    linesOf(this.groups(), this.byGroup(), this.open(), this.filter()),
  );

  /** The open group that is read stays in view with its buttons. */
  protected readonly pinned = computed(() => {
    const { rows, index, above } = this.list()?.place() ?? { rows: [], index: 0, above: 0 };
    for (let i = index; i >= 0 && rows[i]; i--) {
      const line = rows[i];
      if (!isRow(line)) return this.open().has(line.id) && (above || i < index) ? line : undefined;
    }
    return undefined;
  });

  constructor() {
    let left: ListPlace<Group | Row> | undefined;
    effect(() => {
      const filter = this.filter();
      const list = this.list();
      untracked(() => {
        if (filter) {
          left ??= list?.place();
          list?.toTop();
        } else if (left) {
          list?.place.set(left);
          left = undefined;
        }
      });
    });
  }

  /** Scrolls to the group, for a page that added one. */
  show(group: Group): void {
    this.list()?.place.set({ rows: [group], index: 0, above: 0 });
  }

  protected toggle({ id }: Group, { target }: Event): void {
    const changed = new Set(this.open());
    if (!changed.delete(id)) changed.add(id);
    this.open.set(changed);
    // at the lower edge nobody would see that it opened
    const first = () => (target as Element).closest('.group')?.nextElementSibling;
    if (changed.has(id))
      afterNextRender(() => first()?.scrollIntoView({ block: 'nearest' }), this.injected);
  }
}
