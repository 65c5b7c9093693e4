import type { Db } from '../../services/db/db.service';
import type { NewRow } from '../../services/db/schema';
import { among, insertMany, qb } from '../../services/db/statements';
import { type ElementKind, ELEMENTS } from '../../services/elements/kinds';
import { valuesOf } from '../../services/elements/spez';
import { entryOf, type SpezEntry, storedText } from './spez-entry';

/** For these kinds the category says which of the fields an element has. */
const BY_CATEGORY: readonly ElementKind[] = ['raeume', 'anlagen', 'teile'];

function fieldsOf(typ: ElementKind, spezliste: string) {
  const fields = qb
    .selectFrom('vrk_spezifikationen')
    .selectAll()
    .where('speztyp', '=', ELEMENTS[typ].speztyp)
    .orderBy('gruppe')
    .orderBy('pos')
    .orderBy('id');
  // A defect's category may say nothing: then it has them all.
  if (!BY_CATEGORY.includes(typ) && !(typ === 'mangel' && spezliste)) return fields;
  const ids = spezliste.split(',').filter((id) => /^\s*\d+\s*$/.test(id));
  return fields.where('id', 'in', among(ids.map(Number)));
}

/** The element's fields with their values. A new one, target 0, starts with a blank row for each. */
export async function loadSpez(
  db: Db,
  typ: ElementKind,
  target: number,
  spezliste: string,
): Promise<SpezEntry[]> {
  const stored = qb
    .selectFrom(valuesOf(typ))
    .select(['spez_id', 'value'])
    .where('target_id', '=', target)
    .orderBy('id', 'desc');
  const [{ rows: fields }, { rows: values }] = await Promise.all([
    db.query(fieldsOf(typ, spezliste)),
    db.query(stored),
  ]);
  if (target === 0) {
    await createBasisSpez(db, typ, ids(fields));
    return fields.map((field) => entryOf(field, ''));
  }
  // Of several values the first one stays, as the last one set here.
  const texts = new Map(values.map(({ spez_id, value }) => [spez_id, value]));
  return fields.map((field) => entryOf(field, texts.get(field.id)));
}

/**
 * Values without an element are those of the one that is being entered. A downloaded value that
 * waits for its measure stands there too: it carries the measure's server id, and stays.
 */
async function createBasisSpez(
  db: Db,
  typ: ElementKind,
  spezIds: readonly number[],
): Promise<void> {
  await db.querybatch([
    qb.deleteFrom(valuesOf(typ)).where('target_id', '=', 0).where('online_id', '=', 0),
    ...insertValues(
      typ,
      spezIds.map((spez_id) => ({ target_id: 0, spez_id, value: '' })),
    ),
  ]);
}

/** Writes what the entries hold now under `to`, in place of what `from` and `to` had for them. */
export async function saveSpez(
  db: Db,
  typ: ElementKind,
  entries: readonly SpezEntry[],
  from: number,
  to: number,
): Promise<void> {
  const values = entries.flatMap((entry) => {
    const value = storedText(entry);
    return value === undefined ? [] : { target_id: to, spez_id: entry.id, value };
  });
  await db.querybatch([
    qb
      .deleteFrom(valuesOf(typ))
      .where('target_id', 'in', [from, to])
      .where('spez_id', 'in', among(ids(entries)))
      .where((row) => row.or([row('target_id', '!=', 0), row('online_id', '=', 0)])),
    ...insertValues(typ, values),
  ]);
}

const ids = (list: readonly { id: number }[]) => list.map(({ id }) => id);

function insertValues(typ: ElementKind, rows: readonly NewRow<'vrk_spezifikation_value'>[]) {
  return rows.length ? [insertMany(valuesOf(typ), rows)] : [];
}
