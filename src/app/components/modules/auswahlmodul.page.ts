import { Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { ParametersService } from '../../services/state/parameters.service';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';
import { ModuleslisteComponent } from './moduleslist.component';

/** Closes with the route of the chosen module as `page`, empty when the user stays. */
@Component({
  selector: 'app-auswahlmodul',
  imports: [DialogFrameComponent, ModuleslisteComponent, TranslatePipe],
  template: `
    <dialog-frame [titel]="'GENERAL.GENERAL.modules' | translate" (back)="closeModal()">
      <div class="ion-padding">
        <modulesliste-block [eingelogt]="true" [aktuell]="page()" (do)="loadpage($event)" />
      </div>
    </dialog-frame>
  `,
})
export class AuswahlmodulPage {
  readonly dialog = inject<DialogRef<{ page: string }>>(DialogRef);
  private readonly navParams = inject(ParametersService);

  /** Route of the module that the user is in. */
  readonly page = input('');

  protected closeModal(): void {
    this.dialog.close({ page: '' });
  }

  protected loadpage(route: string): void {
    // What an earlier page handed over must not filter the list that opens now.
    void this.navParams.ParamsReset();
    this.dialog.close({ page: route });
  }
}
