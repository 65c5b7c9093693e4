import { Component, computed, inject, input, output } from '@angular/core';

import { coloured } from '../../../services/evaluation/tree/nodes';
import { ELEMENT_ICONS } from '../../menu/element-icons';
import { SideMenuComponent } from '../../menu/side-menu.component';
import { type TaskElementKind, elementKey, type TaskElement } from './elements';
import { TaskStore } from './task.store';
import { findElements, type TaskNode, treeOf } from './tree';

/** The elements of a task in their colours. */
@Component({
  selector: 'task-menu',
  imports: [SideMenuComponent],
  template: `
    <side-menu
      [typ]="typ()"
      [nodes]="nodes()"
      [current]="current()"
      [isPart]="elementOf"
      [icon]="icon"
      [marksGroups]="typ() === 'equipment'"
      [search]="findElements"
      (choose)="choose.emit($event.element!)"
    />
  `,
  styles: `
    :host {
      display: contents;
      /* nothing folds, so all that elements lie in stands out */
      --group: var(--ion-color-light);
    }
  `,
})
export class TaskMenuComponent {
  private readonly store = inject(TaskStore);

  /** What the task is about. */
  readonly typ = input.required<TaskElementKind>();

  readonly choose = output<Pick<TaskElement, 'rid' | 'typ'>>();

  private readonly tree = computed(() => treeOf(this.store.task()?.objekte, this.typ()));
  protected readonly nodes = computed(() =>
    coloured(this.tree(), ({ element }) => element && this.store.colourOf(element)),
  );
  protected readonly current = computed(() => {
    const shown = this.store.element();
    const isShown = ({ element }: TaskNode) =>
      element && elementKey(element) === elementKey(shown!);
    return shown && this.tree().find(isShown);
  });
  protected readonly elementOf = ({ element }: TaskNode) => element;
  protected readonly icon = ({ typ }: TaskNode) => ELEMENT_ICONS[typ];
  protected readonly findElements = findElements;
}
