import type { ColumnName, TableName } from '../../db/schema';
import type { ELEMENTS } from '../../elements/kinds';

type MeasurePictures = (typeof ELEMENTS)['massnahmen']['bilder'][number];

interface Check<T extends TableName = TableName> {
  readonly table: T;
  readonly key: ColumnName<T>;
  readonly name: ColumnName<T>;
}

/** A column whose id of this device gives way to the one that the server has just given. */
export interface Parent {
  readonly column: 'aid' | 'stufe_dup' | 'bewertung_id';
  /** What the server's reply calls such records, where it names several kinds. */
  readonly typ?: string;
  /** Only for measures on an element of this kind. */
  readonly element?: 'anlage_id' | 'teil_id';
}

export interface Origin {
  readonly bilder: MeasurePictures;
  /** The column for what the form calls `komp`; without it that means nothing here. */
  readonly komp?: 'stufe_dup' | 'bewertung_id';
  /** The evaluation that `aid` is the id of. */
  readonly check?: Check;
  /** What goes up before it, the evaluation first. Of two for one column the last that is named counts. */
  readonly parents: readonly Parent[];
}

const check = <T extends TableName>(each: Check<T>): Check => each as unknown as Check;

const ofServicecheck = {
  bilder: 'mnbilder',
  check: check({ table: 'vrk_audits', key: 'id', name: 'name' }),
} as const;
const servicecheck = { column: 'aid', typ: 'qs' } as const;

/**
 * Where measures come from, by their `mn_art`: service checks with their ratings of rooms and
 * installations, quick checks, condition assessments, and nowhere. Form, list and upload read it.
 */
export const MEASURE_ORIGINS = {
  ServiceCheck: {
    ...ofServicecheck,
    komp: 'stufe_dup',
    parents: [servicecheck, { column: 'stufe_dup', typ: 'komp' }],
  },
  Reinigung: {
    ...ofServicecheck,
    komp: 'bewertung_id',
    parents: [servicecheck, { column: 'bewertung_id', typ: 'bew_rb' }],
  },
  Anlagen: {
    ...ofServicecheck,
    komp: 'bewertung_id',
    parents: [
      servicecheck,
      { column: 'bewertung_id', typ: 'bew_bba', element: 'anlage_id' },
      { column: 'bewertung_id', typ: 'bew_bbt', element: 'teil_id' },
    ],
  },
  QuickCheck: {
    bilder: 'qcmnbilder',
    check: check({ table: 'vrk_raumbuch_quickcheck', key: 'id', name: 'bezeichnung' }),
    parents: [{ column: 'aid' }],
  },
  zb: {
    bilder: 'zbmnbilder',
    check: check({ table: 'vrk_zustandsbewertung', key: 'zb_id', name: 'zb_bezeichnung' }),
    parents: [{ column: 'aid' }],
  },
  Standart: { bilder: 'stmnbilder', komp: 'stufe_dup', parents: [] },
} as const satisfies Record<string, Origin>;

export type MeasureOrigin = keyof typeof MEASURE_ORIGINS;
