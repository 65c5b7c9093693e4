import type { Entries } from '../../../platform/sqlite/records';
import { putRecords, type ReplyList, replyList } from '../../db/reply-list';
import type { BatchElement } from '../../db/statements';
import { ANSWER, recordsOf } from './reply-records';

const none = { empty: 0 };

/** Of rooms, and of installations and components: the ratings, what is rated, and the answers. */
const KINDS = [
  {
    ratings: replyList(
      'rb',
      'vrk_raumbuch_bewertung',
      'id audit_id objekt_id bezeichnung datum offline offline_user offline_time hide',
    ),
    elements: replyList(
      'rbb',
      'vrk_raum_reinigung',
      'aid bewertung_id raum_id begehung begehungsdatum bewertung bemerkung bewertungsfrei malus info mn',
      { online_id: none },
    ),
    answers: replyList(
      'rbq',
      'vrk_reinigung_questions',
      'aid bewertung_id raum_id datum questid hfg hide bemerkung',
      { online_id: { from: ['id'], ...none }, ...ANSWER },
    ),
  },
  {
    ratings: replyList(
      'bb',
      'vrk_anlagen_bewertungen',
      'id audit_id objekt_id typ bezeichnung datum offline offline_user offline_time',
    ),
    elements: replyList(
      'bbb',
      'vrk_anlagen_teile_betrieb',
      'aid bewertung_id teil_id anlage_id bb_begehung bb_begehungsdatum bb_bemerkung bb_bewertung mn',
      { online_id: 'id' },
    ),
    answers: replyList(
      'bbq',
      'vrk_betrieb_questions',
      'aid bewertung_id anlage_id questid hide bemerkung',
      { teil_id: 'tid', online_id: { from: ['id'], ...none }, ...ANSWER },
    ),
  },
];

/** Ratings of these checks. `records` gives what the server has sent for a list. */
export function putRatings(
  checks: ReadonlySet<number>,
  records: (list: ReplyList) => readonly Entries[],
): BatchElement[] {
  return KINDS.flatMap(({ ratings, elements, answers }) => {
    const taken = recordsOf(checks, records(ratings), 'audit_id');
    // only the rating says which check it is of
    const owners = new Map(taken.map(({ id, audit_id }) => [Number(id), audit_id]));
    const below = (list: ReplyList) =>
      recordsOf(new Set(owners.keys()), records(list), 'bewertung_id').map((each) => ({
        ...each,
        aid: owners.get(Number(each['bewertung_id'])),
      }));
    return [
      putRecords(ratings, taken),
      putRecords(elements, below(elements)),
      putRecords(answers, below(answers)),
    ];
  });
}
