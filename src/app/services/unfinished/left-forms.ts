import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../db/db.service';
import type { TableName } from '../db/schema';
import { among, type Query, qb, type Statement } from '../db/statements';
import { type ElementKind, ELEMENTS } from '../elements/kinds';
import { listed } from '../transfer/upload/record-names';

/** The table that knows whether each place is still there. */
const PLACES = {
  objekt_id: 'vrk_objekte',
  gebaeude_id: 'vrk_raumbuch_gebaeude',
  geschoss: 'vrk_raumbuch',
  raum_id: 'vrk_raumbuch',
  anlage_id: 'vrk_anlagen',
  teil_id: 'vrk_anlagen_teile',
} as const satisfies Record<string, TableName>;

/** Where something is, or what it is on; 0 for none. */
export type Where = Readonly<Record<keyof typeof PLACES, number>>;
export const WHERE = Object.keys(PLACES) as (keyof Where)[];

/** What is typed for a record beside its own form, each with the key of what users call it. */
const PARTS = { reading: 'ENERGIE.meterreading', message: 'MODALS.chat.message' } as const;

/** Which form it is: of a stored record, or of a new one with `record_id` 0. */
export interface OpenForm {
  /** Route of the page that opens it. */
  readonly page: string;
  readonly kind: ElementKind;
  readonly part?: keyof typeof PARTS;
  readonly record_id: number;
  /** What a new record was begun for, beside its place. */
  readonly opened: object;
  readonly where: Where;
}

/** What somebody has entered in a form. Of a stored record it is nothing that he hasn't touched. */
export interface Entries {
  readonly values: object;
  /** User-defined fields, by their ids. */
  readonly fields: Readonly<Record<number, unknown>>;
  /** The place was chosen too. */
  readonly moved: boolean;
}

/** A form with entries that are stored nowhere else. */
export interface UnsavedForm extends OpenForm, Partial<Entries> {
  /** By what users know the record; it may have no name yet. */
  readonly name: string;
}

/** One that an earlier run of the app has left. Places that are gone by now are 0. */
export interface LeftForm extends OpenForm, Entries {
  readonly id: number;
  readonly name: string;
  /** It was in no building, not in one that is gone. */
  readonly outside: boolean;
}

/** Tells what this run of the app has stored from what earlier ones have left. */
const RUN = Date.now();
/** Its forms take ids from here on. */
const FIRST_ID = RUN * 100;

/** The places that a record names, whatever it calls them. */
export function whereIn(record: object): Where {
  const { geb_id, ...named } = record as Partial<Record<string, unknown>>;
  const all = { ...named, gebaeude_id: named['gebaeude_id'] ?? geb_id };
  const ids = WHERE.map((column) => [column, Number(all[column as 'gebaeude_id']) || 0]);
  return Object.fromEntries(ids) as Where;
}

/**
 * In place of what this run of the app has stored before. The entries need a single statement: the system may
 * stop the app right after it.
 */
export function storeForms(forms: readonly UnsavedForm[]): Query[] {
  const rows = forms.map(({ page, kind, record_id, name, where, opened, ...entries }, i) => ({
    ...where,
    id: FIRST_ID + i,
    page,
    kind,
    record_id,
    name,
    hidden_at: RUN,
    opened: JSON.stringify(opened),
    entries: JSON.stringify(entries),
  }));
  const others = withoutOpenForms.where((row) =>
    row.or([row('id', '<', FIRST_ID), row('id', '>=', FIRST_ID + rows.length)]),
  );
  return rows.length ? [qb.replaceInto('lokal_unfinished').values(rows), others] : [others];
}

/**
 * Belongs into the transaction that saves a form: if the app ended right after it, a new record would be
 * offered once more. What other forms hold is stored again after that.
 */
export const withoutOpenForms = qb.deleteFrom('lokal_unfinished').where('hidden_at', '=', RUN);

/** The form is open again and holds them. */
export function takenOver({ id }: LeftForm): Query {
  return qb.updateTable('lokal_unfinished').set({ hidden_at: RUN }).where('id', '=', id);
}

export async function discardForms(db: Db, forms: readonly LeftForm[]): Promise<void> {
  const ids = among(forms.map(({ id }) => id));
  if (forms.length) await db.query(qb.deleteFrom('lokal_unfinished').where('id', 'in', ids));
}

/** For records that the user deletes. */
export function withoutForms(kind: ElementKind, ids: readonly number[]) {
  const forms = qb.deleteFrom('lokal_unfinished').where('kind', '=', kind);
  return forms.where('record_id', 'in', among(ids));
}

/** What earlier runs of the app have left. */
export async function leftForms(db: Db): Promise<LeftForm[]> {
  const places = WHERE.map(
    (column) => `(SELECT id FROM ${PLACES[column]} WHERE id = F.${column}) AS ${column}`,
  );
  const statement: Statement = {
    sql: `SELECT id, page, kind, record_id, name, F.gebaeude_id = 0 AS outside, opened, entries,
        ${places.join(', ')}
      FROM lokal_unfinished AS F WHERE hidden_at <> ? ORDER BY id`,
    parameters: [RUN],
  };
  const { rows } = await db.query<Omit<LeftForm, 'opened'> & { opened: string; entries: string }>(
    statement,
  );
  return rows.map(({ opened, entries, id, page, kind, record_id, name, outside, ...places }) => ({
    ...{ values: {}, fields: {}, moved: false, ...(JSON.parse(entries) as Partial<Entries>) },
    ...{ id, page, kind, record_id, name, outside: !!outside },
    opened: JSON.parse(opened) as object,
    where: whereIn(places),
  }));
}

/** Such as "Störung: Tür klemmt", for a text with markup. */
export function formNames(translate: TranslateService, forms: readonly LeftForm[]): string {
  return listed(forms.map((form) => formName(translate, form)));
}

export function formName(translate: TranslateService, form: LeftForm): string {
  const label: string = translate.instant(formLabel(form));
  return form.name ? `${label}: ${form.name}` : label;
}

/** Key of what users call it. */
export const formLabel = ({ kind, part }: LeftForm): string =>
  part ? PARTS[part] : ELEMENTS[kind].label;
