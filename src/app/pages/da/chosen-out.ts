import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../services/db/db.service';
import { checkObjectinBearbeitung } from '../../services/places/objects';
import { OverlaysService } from '../../services/screen/overlays.service';
import type { LeftForm } from '../../services/unfinished/left-forms';
import { onChosen } from '../../services/unfinished/unfinished.service';

/** As `onChosen`, while the object is still out for data collection. */
export function onChosenOut(open: (left: LeftForm) => unknown): void {
  const db = inject(DbService);
  const overlays = inject(OverlaysService);
  const translate = inject(TranslateService);
  onChosen(async (left) => {
    if (await checkObjectinBearbeitung(db, left.where.objekt_id)) return open(left);
    return overlays.presentAlert(translate.instant('UNFINISHED.notout'));
  });
}
