import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../services/db/db.service';
import { lackingChecks } from '../../services/transfer/evaluations/lacking-checks';
import { listed } from '../../services/transfer/upload/record-names';
import { type AktItem, isToDo } from './akt-items';

/** The question before activities go up: for the server they are done then, and they leave the device. */
export async function uploadQuestion(
  db: Db,
  translate: TranslateService,
  items: readonly AktItem[],
): Promise<string> {
  const text = (key: string, values?: object): string => translate.instant(key, values);
  const lacking = await lackingChecks(db);
  const unfinished = namesOf(items.filter(isToDo));
  const incomplete = namesOf(
    items.filter(({ typ, akt_ref }) => typ === 'Qs' && lacking.has(akt_ref)),
  );
  return [
    text('ACTIVITIES.LIST.message2'),
    ...(unfinished ? [text('ACTIVITIES.LIST.unfinished', { names: unfinished })] : []),
    ...(incomplete ? [`${text('QS.lacks')}: ${incomplete}`] : []),
  ].join('<br><br>');
}

/** A service check has several parts. */
const namesOf = (items: readonly AktItem[]) =>
  listed(new Map(items.map(({ id, name }) => [id, name])).values());
