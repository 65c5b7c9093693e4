import type { Entries } from '../../../platform/sqlite/records';
import type { Db } from '../../db/db.service';
import type { Statement } from '../../db/statements';
import { EVALUATIONS } from '../../evaluation/checks/kinds';
import { MEASURE } from '../../records/defects';
import type { Delivery, Stored } from '../download/delivery';
import { recordDelivery } from '../download/record-delivery';

/** A list in a reply with evaluations. One without entries may be missing. */
export type ReplyRecords = readonly Entries[] | null | undefined;

/** What the entry holds, each once. */
export function numbersIn(records: ReplyRecords, entry: string): number[] {
  return [...new Set((records ?? []).map((each) => Number(each[entry])))];
}

/** The records that belong to one of the evaluations, which they name in the entry. */
export function recordsOf(
  evaluations: ReadonlySet<number>,
  records: ReplyRecords,
  entry: string,
): readonly Entries[] {
  return (records ?? []).filter((each) => evaluations.has(Number(each[entry])));
}

/** Nobody has answered what comes as null: that is neither a "no" nor 0 points. */
export const ANSWER = {
  jein: { missing: '', nullable: false },
  punkte: { missing: -1, nullable: false },
};

const nobody = { empty: 0 };
const MEASURES = MEASURE.replyList('mn', {
  ts: {},
  beauftragter2: nobody,
  beauftragter3: nobody,
  beauftragter4: nobody,
});

/** Measures that came with evaluations. They get ids of this device. */
export function measureDelivery(measures: readonly Entries[], values: ReplyRecords): Delivery {
  return recordDelivery({
    kind: 'massnahmen',
    columns: MEASURES,
    records: measures.map((mn) => ({ ...mn, online_id: mn['id'] })),
    values,
  });
}

/** Stores what comes along with something else. What was changed here stays, without a question. */
export async function storeFound(tx: Db, found: Delivery): Promise<Stored> {
  const clashes = await found.clashes(tx);
  return found.store(tx, new Set(clashes.map(({ online_id }) => online_id)));
}

/** No upload tells the server in which category a question was asked. */
export function answerCategories(typ: 'qc' | 'zb', evaluations: readonly number[]): Statement {
  const { table, check, question, category } = EVALUATIONS[typ].answers;
  return {
    sql: `UPDATE ${table} SET ${category} = ref FROM vrk_questions Q WHERE Q.id = ${question}
        AND ${check} IN (SELECT value FROM json_each(?))`,
    parameters: [JSON.stringify(evaluations)],
  };
}
