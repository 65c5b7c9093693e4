/*
 * Loads the module groups once at start and derives two views from them: the id of the group that
 * holds the current page, and the groups without that page. Both follow `aktuell` if it changes
 * later.
 */
import { Component, computed, inject, input, type OnInit, output, signal } from '@angular/core';

import { type MenuGroup, ModuleService } from '../../services/modules/module.service';
import { ModuleMenuComponent } from './module-menu.component';

/** Module menu of the switcher: opens at the current module and leaves that one out. */
@Component({
  selector: 'modulesliste-block',
  imports: [ModuleMenuComponent],
  template: `<module-menu [groups]="others()" [opened]="current()" (do)="do.emit($event)" />`,
})
export class ModuleslisteComponent implements OnInit {
  private readonly modules = inject(ModuleService);

  readonly eingelogt = input(false);
  /** Route of the page that asks. */
  readonly aktuell = input('');
  readonly do = output<string>();

  private readonly groups = signal<readonly MenuGroup[]>([]);

  /**
   * Searches the unfiltered groups, since `others` no longer contains the current page; '' means
   * that no group has it.
   */
  protected readonly current = computed(
    () =>
      this.groups().find(({ items }) => items.some(({ link }) => link === this.aktuell()))?.id ??
      '',
  );
  protected readonly others = computed(() =>
    this.groups().map((group) => ({
      ...group,
      items: group.items.filter(({ link }) => link !== this.aktuell()),
    })),
  );

  async ngOnInit(): Promise<void> {
    // Checked only at start: a sign-in after that does not load the menu.
    if (!this.eingelogt()) return;
    const { groups } = await this.modules.getModule();
    this.groups.set(groups.filter(({ status }) => status));
  }
}
