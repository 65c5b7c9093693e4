import { Component, inject, input, resource } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { trendingUpOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { Store } from '../../platform/store';
import { DbService } from '../../services/db/db.service';
import { ModuleService } from '../../services/modules/module.service';
import { ParametersService } from '../../services/parameters/parameters.service';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { onViewEntered } from '../classes/view-entered';
import { assess, type Assessment, checkzb } from './assessment';

addIcons({ trendingUpOutline });

/** The way from an installation into the condition assessment of its object, if there is one. */
@Component({
  selector: 'assessment-link',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    @if (zb.value(); as found) {
      <bar-button
        icon="trending-up-outline"
        [label]="(found.bw ? '' : '+ ') + ('DA.assessment' | translate)"
        (do)="showzb(found)"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class AssessmentLinkComponent {
  private readonly db = inject(DbService);
  private readonly modules = inject(ModuleService);
  private readonly navParams = inject(ParametersService);
  private readonly road = inject(UploadRoad);
  private readonly router = inject(Router);
  private readonly store = inject(Store);

  readonly anlage_id = input.required<number>();
  readonly name = input.required<string>();
  readonly objekt_id = input.required<number>();

  protected readonly zb = resource({
    params: () =>
      this.modules.module().includes('zustandsbewertung')
        ? { anlage_id: this.anlage_id(), objekt_id: this.objekt_id() }
        : undefined,
    loader: ({ params }) => checkzb(this.db, params.anlage_id, params.objekt_id),
  });

  constructor() {
    // it may have been uploaded, or another one begun
    onViewEntered(() => this.zb.reload());
  }

  /** The assessment opens at the installation, which becomes one of its elements. */
  protected async showzb({ id, name: zbname }: Assessment): Promise<void> {
    if (this.road.busy()) return;
    if (!(await assess(this.db, id, this.anlage_id()))) {
      this.zb.reload();
      return;
    }
    const entries = {
      zid: `${id}`,
      zbname,
      typ: 'anlage',
      lastzbanlage: `${this.anlage_id()}`,
      lastzbelementnameanlage: this.name(),
    };
    for (const [key, value] of Object.entries(entries)) await this.store.set(key, value);
    this.navParams.setParams({ id, zbname, ausakt: false, ausda: true });
    await this.router.navigateByUrl('ZbListePage/ZbMenuNbewertungPage');
  }
}
