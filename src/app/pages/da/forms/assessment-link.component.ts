/*
 * Offers a button that leads from an installation into the assessment of its object, with a plus
 * sign while the installation is not yet one of the elements. The resource zb looks the assessment
 * up through checkzb, and its value decides whether the button appears. A tap lets assess add the
 * installation first and only then opens the evaluation at it.
 */
import { Component, inject, input, resource } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { trendingUpOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DbService } from '../../../services/db/db.service';
import { assess } from '../../../services/evaluation/checks/assessed';
import { ModuleService } from '../../../services/modules/module.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { onViewEntered } from '../../../services/screen/view-entered';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { OpenEvaluation } from '../../evaluation/open';
import { checkzb, type ObjectAssessment } from './assessment';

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
  private readonly evaluations = inject(OpenEvaluation);
  private readonly modules = inject(ModuleService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);

  readonly anlage_id = input.required<number>();
  readonly objekt_id = input.required<number>();

  protected readonly zb = resource({
    // Without the module the params are undefined, which keeps the resource idle: no query runs
    // and no button appears. Reading both inputs here makes a change of either id start a new
    // lookup.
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
  protected async showzb({ id }: ObjectAssessment): Promise<void> {
    if (this.road.busy()) return;
    await this.overlays.stored(async () => {
      // For an installation that is already an element assess completes with true and adds
      // nothing, so the button also serves to go back in. False means that the assessment is gone
      // since the lookup; the reload then brings the button up to date.
      if (await assess(this.db, id, [this.anlage_id()]))
        await this.evaluations.assessment(id, this.anlage_id());
      else this.zb.reload();
    });
  }
}
