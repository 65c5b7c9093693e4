import type { Db } from '../db/db.service';
import type { Row } from '../db/schema';
import { among, qb } from '../db/statements';
import { type ElementKind, ELEMENTS } from './kinds';

export type SpezValue = Row<'vrk_spezifikation_value'>;

/** Both are missing where no fields are defined for the kind. */
interface Spez {
  spezliste?: SpezValue[];
  spezids?: number[];
}

/** What was entered into the user-defined fields of these records; empty fields are left out. */
export async function getSpez(
  db: Db,
  kind: ElementKind,
  targets: readonly number[],
): Promise<Spez> {
  const definitions = await db.query(fieldsOf(kind).orderBy('gruppe').orderBy('pos'));
  if (!definitions.rows.length) return {};
  const spezids = definitions.rows.map(({ id }) => id);
  const values = await db.query(
    qb
      .selectFrom(valuesOf(kind))
      .selectAll()
      .where('target_id', 'in', among(targets))
      .where('spez_id', 'in', among(spezids))
      .where('value', '!=', '')
      .orderBy('spez_id'),
  );
  return { spezliste: values.rows, spezids };
}

/** Downloaded values of measures know only the server's id: gives them to the local records. */
export async function mnSpezSync(db: Db, mnids: readonly number[]): Promise<void> {
  try {
    await db.query(
      qb
        .updateTable('vrk_spezifikation_value_mn')
        .set((value) => ({
          target_id: value
            .selectFrom('vrk_massnahmen as M')
            .select('M.id')
            .whereRef('M.online_id', '=', 'vrk_spezifikation_value_mn.online_id')
            .limit(1)
            .$asScalar()
            .$notNull(),
        }))
        .where('target_id', '=', 0)
        .where('online_id', 'in', among<number | null>(mnids))
        .where('online_id', 'in', qb.selectFrom('vrk_massnahmen').select('online_id')),
    );
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    throw new Error(`mnSpezSync Fehler: ${reason}`, { cause: error });
  }
}

/** The definitions of the kind's fields. */
function fieldsOf(kind: ElementKind) {
  const { speztyp } = ELEMENTS[kind];
  return qb.selectFrom('vrk_spezifikationen').select('id').where('speztyp', '=', speztyp);
}

/** All tables of values have the same columns. */
export function valuesOf(kind: ElementKind): 'vrk_spezifikation_value' {
  return ELEMENTS[kind].values as 'vrk_spezifikation_value';
}
