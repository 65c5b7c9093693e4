import type { TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { home, peopleCircleOutline, settings } from 'ionicons/icons';

import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { type Rating, ratingsOf } from '../../services/evaluation/counts/ratings';
import { lackingChecks } from '../../services/transfer/evaluations/lacking-checks';
import { sentChecks } from '../../services/transfer/evaluations/sent-checks';
import { type Done, progressOf } from '../list/rows/progress';
import type { EntryRow } from '../list/rows/rows';
import { irrelevantChecks } from './general-part';

addIcons({ home, peopleCircleOutline, settings });

const QUESTIONNAIRE = { icon: 'people-circle-outline', label: 'QS.questionnaire', named: true };

const PARTS = {
  qs: { name: 'QS.type1', icon: '' },
  tb: { name: 'QS.type2', icon: 'settings' },
  rb: { name: 'QS.type3', icon: 'home' },
} as const;

/** A part of a service check; all rows of one check have its id. */
export interface QsListRow extends EntryRow {
  readonly typ: keyof typeof PARTS;
}

export const hasQuestionnaire = ({ more }: QsListRow) => more === QUESTIONNAIRE;

/** The parts of all checks on the device by name, also of those that only their activity opens and sends. */
export async function localChecks(db: Db, translate: TranslateService): Promise<QsListRow[]> {
  const checks = qb
    .selectFrom('vrk_audits as qs')
    // what the account has lost since is work on this device all the same
    .leftJoin('vrk_objekte as objekt', 'objekt.id', 'qs.objekt_id')
    // once it has left the device, the check is on its own
    .leftJoin('vrk_aktivitaeten as akt', 'akt.akt_id', 'qs.akt_id')
    .select(['qs.id', 'qs.name', 'qs.hide', 'qs.cta', 'qs.total', 'qs.variantfk', 'qs.online_id'])
    .select(['objekt.kurzname', 'akt.akt_id', 'akt.akt_name'])
    .orderBy('qs.name', (name) => name.collate('nocase'))
    .orderBy('qs.id');
  const { rows } = await db.query(checks);
  const ratings = await ratingsOf(
    db,
    rows.map(({ id }) => id),
  );
  const sent = await sentChecks(db, 'servicecheck');
  const failaudits = await lackingChecks(db);
  const irrelevant = await irrelevantChecks(db);
  const text = (key: string, values?: object): string => translate.instant(key, values);

  return rows.flatMap((check) => {
    const { id, akt_id, akt_name } = check;
    const went = sent.has(id);
    const lacking = failaudits.get(id);
    const incomplete = !!lacking;
    const notes = [
      akt_id ? text('CHECK.LIST.ofactivity', { name: akt_name }) : '',
      went ? text('CHECK.LIST.sent') : '',
    ];
    const closed = !!akt_id || went;
    const row = (typ: QsListRow['typ'], done: Done): QsListRow => ({
      id,
      typ,
      title: check.name,
      lines: [
        ...(typ === 'qs' && lacking
          ? [
              { text: text('QS.LIST.uncomplete'), warns: true },
              { label: 'QS.lacks', text: beginning(lacking), warns: true },
            ]
          : []),
        { label: 'GENERAL.FM.object', text: check.kurzname },
        { label: 'QS.type', icon: PARTS[typ].icon, text: text(PARTS[typ].name) },
        ...notes.map((note) => ({ text: note })),
      ],
      progress: progressOf(done),
      more: typ === 'qs' && check.variantfk > 0 && !closed ? QUESTIONNAIRE : undefined,
      online_id: check.online_id ?? 0,
      closed,
      fixed: !!akt_id || incomplete,
      selected: false,
    });
    const rated = (typ: 'tb' | 'rb', rating?: Rating) => (rating ? [row(typ, rating)] : []);
    const { cta: ctaf, total: totf } = check;
    return [
      ...(check.hide === 1 ? [] : [row('qs', { ctaf, totf, irrelevant: irrelevant.has(id) })]),
      ...rated('tb', ratings.Tb.get(id)),
      ...rated('rb', ratings.Rb.get(id)),
    ];
  });
}

/** The first ones are enough to begin with. */
function beginning(names: readonly string[]): string {
  return names.slice(0, 3).join(', ') + (names.length > 3 ? ' …' : '');
}
