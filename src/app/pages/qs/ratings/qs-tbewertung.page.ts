import { Component, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../../services/db/db.service';
import { componentNode, type TreeNode } from '../../../services/evaluation/tree/tree-node';
import { ElementWalk } from '../../../services/evaluation/walk/element-walk';
import { createComponent } from '../../../services/places/create';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { Prompts } from '../../../services/screen/prompts.service';
import { QsRatingFrameComponent, RATING_PROVIDERS } from './qs-rating-frame.component';

/** The installations of a service check, with their components. */
@Component({
  selector: 'app-qs-tbewertung',
  imports: [QsRatingFrameComponent],
  template: '<qs-rating-frame typ="tb" (addComponent)="addComponent($event)" />',
  providers: RATING_PROVIDERS,
})
export class QsTbewertungPage {
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  private readonly prompts = inject(Prompts);
  private readonly translate = inject(TranslateService);
  private readonly walk = inject(ElementWalk);

  /** It is shown at once, ready to be rated. */
  protected async addComponent({ id: anlage_id, tech_id }: TreeNode): Promise<void> {
    const text = (key: string): string => this.translate.instant(`ANLAGEN.${key}`);
    const bezeichnung = await this.prompts.presentPrompt(
      text('addcomponent'),
      text('messageaddcomponent'),
      text('componentname'),
    );
    if (!bezeichnung) return;
    const component = { bezeichnung, anlage_id, tech_id };
    await this.overlays.storing(async () => {
      const node = componentNode({ ...component, id: await createComponent(this.db, component) });
      await this.walk.changeTree((nodes) => [...nodes, node]);
      await this.walk.fragenladen(node);
    });
  }
}
