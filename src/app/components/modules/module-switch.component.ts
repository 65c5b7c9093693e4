import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { swapHorizontal } from 'ionicons/icons';

import { Back } from '../../services/back/back.service';
import { BarButtonComponent } from '../bar/bar-button.component';
import { DialogService } from '../dialog/dialog.service';
import { AuswahlmodulPage } from './auswahlmodul.page';

addIcons({ swapHorizontal });

/** The button at the end of a module page's footer that leads to another module. */
@Component({
  selector: 'module-switch',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    <bar-button
      icon="swap-horizontal"
      [label]="'GENERAL.GENERAL.modules' | translate"
      (do)="changeModul()"
    />
  `,
  // Always in the corner, as wide as its neighbours when they are many.
  styles: `
    :host {
      flex: 0 0 20%;
      min-width: min-content;
      margin-inline-start: auto;
    }
    bar-button {
      display: block;
      min-width: 72px;
    }
  `,
})
export class ModuleSwitchComponent {
  private readonly back = inject(Back);
  private readonly dialogs = inject(DialogService);

  /** Route of the page's own module. */
  readonly page = input.required<string>();
  /** What the page has to end before it is left, such as its event channels. */
  readonly leave = input<() => unknown>(() => undefined);

  protected async changeModul(): Promise<void> {
    const chosen = await this.dialogs.openDialog(
      AuswahlmodulPage,
      { page: this.page() },
      { fades: false },
    );
    if (chosen?.page) await this.back.leaveFor(chosen.page, this.leave());
  }
}
