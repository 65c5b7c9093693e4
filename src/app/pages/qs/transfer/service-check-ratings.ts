import type { Entries } from '../../../platform/sqlite/records';
import { putRecords, type ReplyList } from '../../../services/db/reply-list';
import type { BatchElement } from '../../../services/db/statements';
import { PLANT_RATING, ROOM_RATING } from '../../../services/records/evaluations';
import { ANSWER, recordsOf } from '../../../services/transfer/evaluations/reply-records';

const none = { empty: 0 };

/** Of rooms, and of installations and components: the ratings, what is rated, and the answers. */
const KINDS = [
  {
    ratings: ROOM_RATING.ratings.replyList('rb'),
    elements: ROOM_RATING.elements.replyList('rbb', { online_id: none }),
    answers: ROOM_RATING.answers.replyList('rbq', {
      // only uploads call it otherwise
      datum: 'datum',
      online_id: { from: ['id'], ...none },
      ...ANSWER,
    }),
  },
  {
    ratings: PLANT_RATING.ratings.replyList('bb'),
    elements: PLANT_RATING.elements.replyList('bbb', { online_id: 'id' }),
    answers: PLANT_RATING.answers.replyList('bbq', {
      online_id: { from: ['id'], ...none },
      ...ANSWER,
    }),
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
