import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { Choice } from '../../services/lists/search';
import { OverlaysService } from '../../services/screen/overlays.service';

/**
 * Whether a standard text may take the place of the description: what somebody has typed goes only if
 * he agrees. Call it where the form is made.
 */
export function standardTextMay(): (
  beschreibung: string | null,
  katalog: readonly Choice[],
) => Promise<boolean> {
  const overlays = inject(OverlaysService);
  const translate = inject(TranslateService);
  return async (beschreibung, katalog) => {
    const entered = beschreibung?.trim();
    if (!entered || katalog.some(({ name }) => name.trim() === entered)) return true;
    return overlays.confirm(
      translate.instant('TICKET.EDIT.replace'),
      translate.instant('GENERAL.ALERTS.confirm'),
      translate.instant('GENERAL.ALERTS.download.replace'),
    );
  };
}
