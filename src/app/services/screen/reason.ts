import type { TranslateService } from '@ngx-translate/core';

import { NotAllowed } from '../../platform/not-allowed';
import { escapeText } from '../formats/text';

/** Why the device did not do something, for an alert. */
export function reasonOfDevice(translate: TranslateService, error: unknown): string {
  return error instanceof NotAllowed
    ? translate.instant(`GENERAL.NOTALLOWED.${error.what}`)
    : escapeText(error);
}
