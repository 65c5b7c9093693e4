import type { Category } from '../../components/places/category-tree';
import { converttoSQLiteDatetime, getlocalDate } from '../../services/formats/dates';
import type { Meter } from '../../services/meters/meters';
import type { getAdressen } from '../record/people';
import type { Field } from '../record/record-kind';

/** A meter in the form or while it is read. */
export interface OpenedMeter {
  readonly meter: Meter;
  /** Only the server has it. */
  readonly sent?: boolean;
  /** It was found by its code from the list, and closes to it. */
  readonly scanned?: boolean;
}

/** What the form offers for choice; the page reads it once. */
export interface MeterLists {
  readonly objekte: readonly { readonly id: number; readonly kurzname: string }[];
  readonly kategorien: readonly Category[];
  readonly adressen: Awaited<ReturnType<typeof getAdressen>>;
}

export const FIELDS = {
  number: { column: 'e_datensammler', label: 'ENERGIE.number', input: 'text' },
  name: { column: 'e_bezeichnung', label: 'ENERGIE.designation', input: 'long' },
  factor: { column: 'e_faktor', label: 'ENERGIE.factor', input: 'decimal' },
} as const satisfies Record<string, Field>;

export function newMeter(barcode: string, userId: number): Meter {
  return {
    id: 0,
    online_id: 0,
    barcode,
    e_datensammler: '',
    e_bezeichnung: '',
    bezeichnung2: '',
    e_faktor: '1.00',
    objekt_id: 0,
    geb_id: 0,
    raum_id: 0,
    anlage_id: 0,
    adress_id: 0,
    tech_id: 0,
    tech_id2: 0,
    e_datumerstellt: converttoSQLiteDatetime(getlocalDate()),
    e_usererstellt: userId,
    verbrauch: '[]',
  };
}
