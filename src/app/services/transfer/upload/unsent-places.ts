import type { TableName } from '../../db/schema';
import type { Statement } from '../../db/statements';
import {
  type ElementKind,
  ELEMENTS,
  PLACE_KINDS,
  type PlaceKind,
  PLACES,
} from '../../elements/kinds';
import { NEW } from '../../elements/upload-state';
import { FIRST_LOCAL_ID } from '../../server/ids';

/** The condition for rows of the table that name a place without a server id. */
export function namesUnsentPlace(table: TableName): string {
  return placeColumns(table)
    .map(
      ({ place, fieldname, where }) =>
        `${where} AND "${fieldname}" IN (SELECT id FROM ${PLACES[place].table} WHERE ${NEW})`,
    )
    .concat('false')
    .join(' OR ');
}

/** Finds the columns that name a building, room, installation or component which was deleted here. */
export function inGonePlaces(kind: ElementKind, ids: readonly number[]): Statement {
  const { table } = ELEMENTS[kind];
  const columns = placeColumns(table).filter(({ place }) => place !== 'objekte');
  return {
    sql: `WITH sent AS (SELECT * FROM ${table} WHERE id IN (SELECT value FROM json_each(?)))
      ${columns
        .map(
          ({ place, fieldname, where }) =>
            `SELECT id, '${fieldname}' AS fieldname FROM sent WHERE ${where} AND ${gone(place, fieldname)}`,
        )
        .join(' UNION ')}`,
    parameters: [JSON.stringify(ids)],
  };
}

/** The columns in which rows of the table name a place. */
export function placeColumns(table: TableName) {
  return PLACE_KINDS.flatMap((place) =>
    PLACES[place].references
      .filter((each) => each.table === table && !each.list)
      .map(({ fieldname, where = 'true' }) => ({ place, fieldname, where })),
  );
}

/** The condition for a place that was deleted: only what was made here can be deleted here. */
export function gone(place: PlaceKind, fieldname: string): string {
  return `("${fieldname}" >= ${FIRST_LOCAL_ID}
    AND "${fieldname}" NOT IN (SELECT id FROM ${PLACES[place].table}))`;
}
