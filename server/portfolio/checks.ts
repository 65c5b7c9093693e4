/*
 * Helpers for records of checks: they read variants and templates by name or id from the store,
 * and write measures together with their user-defined value. The variants and templates must be in
 * the store before they are asked for.
 */
import type { Row } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { day } from './day.ts';
import { BLANK_MEASURE } from './measures.ts';
import { addNamedValues, priorityId } from './lookup.ts';

/** How a variant rates, as checks keep it. */
export function scaleOf(store: Store, variant: number) {
  const scale = store.first<{ stufen_value: string; stufen_maxpoints: number }>(
    `SELECT S.stufen_value, S.stufen_maxpoints FROM vrk_variants V
     JOIN vrk_variants_stufen S ON S.stufen_id = V.stufen_id WHERE V.id = ?`,
    variant,
  );
  // Without a matching variant or scale this falls back to an empty JSON list and 0 points.
  return { stufen: scale?.stufen_value ?? '[]', maxpoints: (scale?.stufen_maxpoints ?? 0) / 5 };
}

export const variantNamed = (store: Store, name: string): number =>
  store.first<{ id: number }>('SELECT id FROM vrk_variants WHERE name = ?', name)!.id;

export const templateNamed = (store: Store, name: string) =>
  store.first<Row<'vrk_audittemplate'>>('SELECT * FROM vrk_audittemplate WHERE name = ?', name)!;

/**
 * The fields of `row` come last and so replace the defaults. The id from the insert ties the named
 * value to the new measure.
 */
export function addCheckMeasure(store: Store, row: Partial<Row<'vrk_massnahmen'>>): void {
  const id = store.insert('vrk_massnahmen', {
    ...BLANK_MEASURE,
    mn_art: '',
    beschreibung: '',
    prio: priorityId(store, 0, 'mittel'),
    ultimatum: day(14),
    erstellt: `${day(-3)} 09:00:00`,
    ...row,
  });
  addNamedValues(store, 'vrk_spezifikation_value_mn', 'massnahmen', id, {
    'Angebot liegt vor': '1',
  });
}
