import type { Store } from '../store.ts';
import type { Dice } from './dice.ts';
import { fieldsOf, valueOf } from './fields.ts';

/** Codes are made of a user's id and a time in seconds. */
export const code = (number: number) => `1${1_500_000_000 + number}`;

export function addValues(
  store: Store,
  dice: Dice,
  table: 'objekte' | 'geb' | 'raum' | 'anlagen' | 'bauteile',
  kind: string,
  target_id: number,
  count: number,
): void {
  for (const field of dice.some(fieldsOf(kind), count))
    store.insert(`vrk_spezifikation_value_${table}`, {
      target_id,
      spez_id: field.id,
      value: valueOf(field, dice),
    });
}
