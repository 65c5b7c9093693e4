import type { TranslateService } from '@ngx-translate/core';

import type { Attached } from '../../../services/evaluation/answers/attached';
import type { Frage } from '../../../services/evaluation/answers/question';

/**
 * What goes with the answers of a category, in sentences for the question before that: its name says
 * only that it is hidden. `duplicates` of it go too.
 */
export function categoryLoss(
  translate: TranslateService,
  fragen: readonly Frage[],
  { fotos, massnahmen, maengel = [], kept }: Attached,
  duplicates = 0,
): string[] {
  const answered = fragen.filter(({ punkte, jein, bemerkung }) => punkte >= 0 || jein || bemerkung);
  const counts = {
    'QS.answers': answered.length,
    'MODALS.camera.title': fotos.length,
    'MN.measures': massnahmen.length,
    'REGISTER.defects': maengel.length,
    'QS.duplicates': duplicates,
  };
  return lossSentences(translate, 'QS.hideloses', counts, kept);
}

/** Names what there is of `counts`, and says whether measures stay. Nothing when nobody has to know. */
export function lossSentences(
  translate: TranslateService,
  sentence: string,
  counts: Readonly<Record<string, number>>,
  kept = 0,
): string[] {
  const lost = Object.entries(counts).flatMap(([key, count]) =>
    count ? (translate.instant(key) as string) : [],
  );
  return [
    ...(lost.length ? [translate.instant(sentence, { lost: lost.join(', ') })] : []),
    ...(kept ? [translate.instant('HELPERS.QUESTIONS.keeps')] : []),
  ];
}
