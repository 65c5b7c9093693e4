/*
 * Shows the module menu of a signed-in user or, when no group is left to list, a translated
 * message. An effect follows the inputs and starts `build`, which loads the menu and fills
 * `groups`; the template picks menu or message by whether that signal is empty. The message lives
 * in the shared ToolsService, so other code can set it too.
 */
import { Component, effect, inject, input, output, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { type MenuGroup, ModuleService } from '../../services/modules/module.service';
import { ToolsService } from '../../services/state/tools.service';
import { ModuleMenuComponent } from './module-menu.component';

/** Module menu of the home page, or what keeps the user from having one. */
@Component({
  selector: 'modules-block',
  imports: [IonButton, ModuleMenuComponent, TranslatePipe],
  template: `
    @if (groups().length) {
      <module-menu [groups]="groups()" [multiple]="true" (do)="do.emit($event)" />
    } @else {
      <h2 [innerHTML]="tools.meldung() | translate"></h2>
      @if (['HOME.START.lost', 'HOME.START.nodata'].includes(tools.meldung())) {
        <ion-button expand="block" (click)="do.emit('tabs/account')">
          {{ 'HOME.ACCOUNT.downloaddb' | translate }}
        </ion-button>
      }
    }
  `,
  styles: `
    h2 {
      margin: 24px 16px;
      font-size: 1.125rem;
      font-weight: 400;
      line-height: 1.5;
      text-align: center;
      text-wrap: balance;
    }
  `,
})
export class ModulesComponent {
  private readonly modules = inject(ModuleService);
  protected readonly tools = inject(ToolsService);

  /** Every change of these three builds the menu anew. */
  readonly refresh = input(true);
  readonly eingelogt = input(false);
  readonly lang = input('');
  readonly do = output<string>();

  protected readonly groups = signal<readonly MenuGroup[]>([]);

  constructor() {
    effect(() => {
      this.refresh();
      this.eingelogt();
      this.lang();
      // `build` reads `tools.eingelogt()` before its first await; untracked keeps that signal from
      // becoming a fourth trigger of the effect.
      untracked(() => void this.build());
    });
  }

  private async build(): Promise<void> {
    if (!this.tools.eingelogt()) return this.groups.set([]);
    const menu = await this.modules.getModule();
    // The user may have signed out while the menu was loading; without this second check the
    // groups of the ended session would be shown.
    if (!this.tools.eingelogt()) return;
    const groups = menu.groups.filter(({ status }) => status);
    // the id comes with the account's data
    const reason = this.tools.userId() ? 'GENERAL.ALERTS.nomodule' : 'HOME.START.nodata';
    // Set before `groups`, and only for an empty result: a filled menu leaves an earlier message
    // as it was.
    if (!groups.length) this.tools.meldung.set(reason);
    this.groups.set(groups);
  }
}
