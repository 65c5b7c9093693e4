import type { ColumnName, TableName } from '../db/schema';
import type { ELEMENTS } from '../elements/kinds';

type MeasurePictures = (typeof ELEMENTS)['massnahmen']['bilder'][number];

interface Check<T extends TableName = TableName> {
  readonly table: T;
  readonly key: ColumnName<T>;
  readonly name: ColumnName<T>;
}

interface Origin {
  readonly bilder: MeasurePictures;
  /** The column for what the form calls `komp`; without it that means nothing here. */
  readonly komp?: 'stufe_dup' | 'bewertung_id';
  /** The evaluation that `aid` is the id of. */
  readonly check?: Check;
}

const check = <T extends TableName>(each: Check<T>): Check => each as unknown as Check;

const servicecheck = check({ table: 'vrk_audits', key: 'id', name: 'name' });

/**
 * Where measures come from, by their `mn_art`: service checks with their ratings of rooms and
 * installations, quick checks, condition assessments, and nowhere. Form, list and upload read it.
 */
export const MEASURE_ORIGINS = {
  ServiceCheck: { bilder: 'mnbilder', komp: 'stufe_dup', check: servicecheck },
  Reinigung: { bilder: 'mnbilder', komp: 'bewertung_id', check: servicecheck },
  Anlagen: { bilder: 'mnbilder', komp: 'bewertung_id', check: servicecheck },
  QuickCheck: {
    bilder: 'qcmnbilder',
    check: check({ table: 'vrk_raumbuch_quickcheck', key: 'id', name: 'bezeichnung' }),
  },
  zb: {
    bilder: 'zbmnbilder',
    check: check({ table: 'vrk_zustandsbewertung', key: 'zb_id', name: 'zb_bezeichnung' }),
  },
  Standart: { bilder: 'stmnbilder', komp: 'stufe_dup' },
} as const satisfies Record<string, Origin>;

export type MeasureOrigin = keyof typeof MEASURE_ORIGINS;
