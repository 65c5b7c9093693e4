import type { Db, DbService } from '../../../services/db/db.service';
import { insertMany } from '../../../services/db/statements';
import { converttoSQLiteDatetime } from '../../../services/formats/dates';
import { getlastID } from '../../../services/server/ids';
import type { Template } from '../../evaluation/create/templates';
import type { Variant } from '../../evaluation/create/variants';

const TABLE = 'vrk_zustandsbewertung';

export const YES_NO: Variant = {
  id: 0,
  name: '',
  maxpoints: 1,
  stufen_noten: 0,
  stufen_value: '[]',
  stufen_maxpoints: 5,
};

/** What is entered about a new assessment. */
interface NewAssessment {
  readonly zb_admin: number;
  /** As forms hold it. */
  readonly zb_datum: string;
  readonly zb_typ: string;
  readonly zb_bezeichnung: string;
  readonly objekt_id: number;
  /** Name of the object. */
  readonly objekt: string;
  readonly bewertungohnenull: number;
}

interface Basis {
  readonly template: Template;
  readonly variant: Variant;
  /** Stores the user-defined fields with it. */
  saveFields(id: number, tx: Db): Promise<unknown>;
}

/** Completes with the id of the assessment, which has no elements yet. */
export function createAssessment(
  db: DbService,
  assessment: NewAssessment,
  { template, variant, saveFields }: Basis,
): Promise<number> {
  return db.transaction(async (tx) => {
    const zb_id = await getlastID(tx, TABLE);
    const row = {
      ...assessment,
      zb_id,
      zb_datum: converttoSQLiteDatetime(assessment.zb_datum),
      cat_first: template.data,
      quest_first: template.quest_first,
      template_id: template.id,
      variante_id: variant.id,
      jein: variant === YES_NO ? 1 : 0,
      maxpoints: variant.stufen_maxpoints / 5,
      stufen: variant.stufen_value,
      noten: variant.stufen_noten,
    };
    await tx.querybatch([insertMany(TABLE, [row])]);
    await saveFields(zb_id, tx);
    return zb_id;
  });
}
