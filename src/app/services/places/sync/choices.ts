import { among, qb } from '../../db/statements';
import { atRest } from '../../elements/at-rest';
import type { Rows } from '../../elements/rows';

/** All of these objects, which are out for data collection; or what changed in all the others. */
export type Choice = { readonly objekte: readonly number[] } | 'changed';

export function buildings(objekte: readonly number[] | 'new'): Rows {
  const all = qb.selectFrom('vrk_raumbuch_gebaeude').selectAll().orderBy('id');
  // objects that are out for data collection go up as a whole
  return objekte === 'new'
    ? all.where('online_id', '=', 0).where('objekt_id', 'in', atRest)
    : all.where('objekt_id', 'in', among<number | null>(objekte));
}

/** Floors and rooms. Older versions have marked floors, which no list shows: that says nothing. */
export function rooms(choice: Choice): Rows {
  const all = inObjects('vrk_raumbuch', choice);
  return choice === 'changed'
    ? all.where((row) => row.or([row('P.online_id', '=', 0), row('P.geschoss', '>', 0)]))
    : all;
}

export function installations(choice: Choice): Rows {
  return inObjects('vrk_anlagen', choice);
}

export function components(choice: Choice): Rows {
  const all = qb
    .selectFrom('vrk_anlagen_teile as T')
    .innerJoin('vrk_anlagen as A', 'A.id', 'T.anlage_id')
    .innerJoin('vrk_objekte as O', 'O.id', 'A.objekt_id')
    .selectAll('T')
    .orderBy('T.id');
  if (choice !== 'changed')
    return all.where('O.in_bearbeitung', '=', 1).where('O.id', 'in', among(choice.objekte));
  // components have no mark: a changed one marks its installation
  return all
    .where('O.in_bearbeitung', '=', 0)
    .where((row) =>
      row.or([
        row('T.online_id', '=', 0),
        row('A.online_id', '=', 0),
        row('A.in_bearbeitung', '=', 1),
      ]),
    );
}

function inObjects(table: 'vrk_raumbuch' | 'vrk_anlagen', choice: Choice) {
  const all = qb
    .selectFrom(`${table as 'vrk_raumbuch'} as P`)
    .innerJoin('vrk_objekte as O', 'O.id', 'P.objekt_id')
    .selectAll('P')
    .orderBy('P.id');
  if (choice !== 'changed')
    return all.where('O.in_bearbeitung', '=', 1).where('O.id', 'in', among(choice.objekte));
  return all
    .where('O.in_bearbeitung', '=', 0)
    .where((row) => row.or([row('P.online_id', '=', 0), row('P.in_bearbeitung', '=', 1)]));
}
