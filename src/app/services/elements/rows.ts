import type { Row } from '../db/schema';
import { among, qb, type Query } from '../db/statements';
import { type ElementKind, ELEMENTS, type PlaceKind, PLACES } from './kinds';

export type PlaceRow = Row<(typeof PLACES)[PlaceKind]['table']>;
export type Rows = Query<PlaceRow>;

export function withIds(kind: ElementKind, ids: readonly number[]): Rows {
  const table = ELEMENTS[kind].table as 'vrk_raumbuch';
  return qb.selectFrom(table).selectAll().where('id', 'in', among(ids)).orderBy('id');
}
