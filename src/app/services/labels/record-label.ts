import type { CodeKind, WithCode } from '../codes/stored-codes';
import { ELEMENTS } from '../elements/kinds';
import type { Label } from './label';

/** Accounts whose labels show the inventory number, and the field that holds it. */
const WITH_INVENTORY_NUMBER = ['harnik', 'divezoda'];
const INVENTORY_NUMBER = 357;

/** The record in a form, of any kind that has labels. */
export interface PrintedRecord extends WithCode {
  readonly name?: string | null;
  readonly bezeichnung?: string | null;
  readonly lvpos?: string | null;
  /** How many of it there are, each with its label. */
  readonly anzahl?: number;
}

export type OwnFields = readonly { readonly id: number; readonly value?: unknown }[];

export function recordLabel(
  kind: CodeKind,
  { barcode, name, bezeichnung, lvpos }: PrintedRecord,
  text: (key: string) => string,
): Label {
  const called = text(ELEMENTS[kind].label);
  return {
    code: barcode ?? '',
    name: name ?? bezeichnung ?? '',
    kind: lvpos ? `${called} [${lvpos}]` : called,
  };
}

/** Nothing where labels show the kind as usual. */
export function labelData(sco: string, lvpos: string, fields: OwnFields): Label['daten'] {
  if (!WITH_INVENTORY_NUMBER.includes(sco)) return undefined;
  const number = fields.find(({ id }) => id === INVENTORY_NUMBER);
  if (!number) return undefined;
  return { lvpos, spez: String(number.value ?? 'n.V.') };
}
