import type { Db, DbService } from '../../services/db/db.service';
import type { NewRow } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { ELEMENTS, type ModuleKind } from '../../services/elements/kinds';
import { noteBeforeChange } from '../../services/records/first-change';
import { getlastID } from '../../services/server/ids';
import { withoutOpenForms } from '../../services/unfinished/left-forms';

/** Whose form is a `ModuleForm`. */
export type FormKind = Exclude<ModuleKind, 'energie'>;
/** What a form writes of such a record. */
export type FormRow<K extends FormKind> = Omit<NewRow<(typeof ELEMENTS)[K]['table']>, 'id'>;

/**
 * Stores a record, a new one with `id` 0, and lets `saveFields` store its user-defined fields: all of
 * it or, with a failure, nothing. Completes with its id; with 0 when it is gone.
 */
export function storeRecord<K extends FormKind>(
  db: DbService,
  kind: K,
  id: number,
  row: FormRow<K>,
  saveFields?: (id: number, tx: Db) => Promise<unknown>,
): Promise<number> {
  const table = ELEMENTS[kind].table as 'vrk_stoerung';
  const values = row as FormRow<'stoerungen'>;
  return db.transaction(async (tx) => {
    let target = id;
    if (id) {
      // of the others it was noted when they came
      if (kind === 'equipment') await noteBeforeChange(tx, kind, [id]);
      const { changes } = await tx.query(qb.updateTable(table).set(values).where('id', '=', id));
      if (!changes) return 0;
    } else {
      target = await getlastID(tx, table);
      await tx.query(qb.insertInto(table).values({ ...values, id: target }));
    }
    await saveFields?.(target, tx);
    await tx.query(withoutOpenForms);
    return target;
  });
}
