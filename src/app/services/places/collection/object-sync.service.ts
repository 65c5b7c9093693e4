import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { OverlaysService } from '../../screen/overlays.service';
import { SharedService } from '../../state/shared.service';
import { UpdateRun } from '../sync/update-run.service';

/** Brings the server up to date while the objects stay out for data collection. */
@Injectable({ providedIn: 'root' })
export class ObjectSync {
  readonly #overlays = inject(OverlaysService);
  readonly #run = inject(UpdateRun);
  readonly #shared = inject(SharedService);
  readonly #translate = inject(TranslateService);

  /** Completes when it is over. New objects have other ids then, however it ended. */
  async synchronisieren(): Promise<void> {
    this.#shared.resetObservables();
    this.#overlays.dowait();
    const watch = this.#shared.textSubject.subscribe((step) => this.#overlays.setwait(step));
    const problems = await this.#run.problems().catch(({ message }: Error) => message);
    watch.unsubscribe();
    this.#overlays.stopwait();
    const text = (key: string) => this.#translate.instant(key);
    await this.#overlays.presentAlert(
      problems || text('DA.OBJECTS.synchronised'),
      text(`GENERAL.ALERTS.${problems ? 'attention' : 'info'}`),
    );
  }
}
