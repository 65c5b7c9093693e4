import type { Db } from '../../db/db.service';
import type { Row } from '../../db/schema';
import { qb } from '../../db/statements';
import type { ElementColumn } from '../checks/kinds';

type Where<T extends 'vrk_massnahmen' | 'vrk_stoerung' | 'vrk_mangel'> = Partial<Row<T>>;

/** The column that holds an element, with its id: `{ raum_id: 5 }`. */
type At = Partial<Record<ElementColumn, number>>;

interface Found {
  readonly table: 'vrk_massnahmen' | 'vrk_stoerung' | 'vrk_mangel';
  readonly where: object;
  /** Only those of service checks that are on the device. */
  readonly audits?: true;
}

const measures = (where: Where<'vrk_massnahmen'>): Found => ({ table: 'vrk_massnahmen', where });
const faults = (where: Where<'vrk_stoerung'>): Found => ({ table: 'vrk_stoerung', where });
const defects = (where: Where<'vrk_mangel'>): Found => ({ table: 'vrk_mangel', where });

/** What the buttons of elements, categories and questions count. */
export const FOUND = {
  /** Of a service check's category, or of a duplicate of it. */
  getMnCount: (aid: number, stufe: number, stufe_dup: number): Found => ({
    ...measures({ aid, stufe, stufe_dup, mn_art: 'ServiceCheck' }),
    audits: true,
  }),
  /** Of its rating of an element. */
  getMnCountBewertung: (bewertung_id: number, at: At): Found => ({
    ...measures({ bewertung_id, ...at }),
    audits: true,
  }),
  getMnCountChecks: (aid: number, at: At) => measures({ aid, mn_art: 'QuickCheck', ...at }),
  getMnCountzb: (aid: number, at: At, stufe: number) =>
    measures({ aid, stufe, mn_art: 'zb', ...at }),

  getStoCountChecks: (ref_id: number, at: At) => faults({ ref_id, ...at }),
  getStoCountAkts: (akt_id: number, at: At) => faults({ akt_id, ...at }),
  getStoCountAlle: (at: At) => faults(at),

  /** An object has those that are on none of its rooms and installations. */
  getMglCountZb: (zb_id: number, at: At) =>
    defects({ zb_id, ...('objekt_id' in at && { anlage_id: 0, raum_id: 0 }), ...at }),
  getMglCountAlle: (at: At) => defects(at),
  /** All of a service check, whatever category is shown. */
  getMglCountQS: (qs_id: number) => defects({ qs_id }),
  getMglCountQC: (qc_id: number, at: At) => defects({ qc_id, ...at }),
  getMglCountAkt: (akt_id: number, at: At) => defects({ akt_id, ...at }),
};

const matching = ({ table, where, audits }: Found) =>
  qb
    .selectFrom(table as 'vrk_stoerung')
    .where((row) => row.and(where))
    .$if(!!audits, (query) =>
      query.where('aid' as 'id', 'in', qb.selectFrom('vrk_audits').select('id')),
    );

export async function countFound(db: Db, found: Found): Promise<number> {
  const count = matching(found).select(({ fn }) => fn.countAll<number>().as('cta'));
  return (await db.query(count)).rows[0].cta;
}

/** By question; those of the whole element stand under 0. */
export async function countByQuestion(db: Db, found: Found): Promise<ReadonlyMap<number, number>> {
  const { rows } = await db.query(
    matching(found)
      .select(['quest_id', ({ fn }) => fn.countAll<number>().as('cta')])
      .groupBy('quest_id'),
  );
  return new Map(rows.map(({ quest_id, cta }) => [quest_id, cta]));
}
