import type { TranslateService } from '@ngx-translate/core';

import { dateText } from '../../../components/datum/date-text';
import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import {
  MEASURE_ORIGINS,
  type MeasureOrigin,
  type Origin,
} from '../../../services/evaluation/checks/measure-origins';
import { sortItems } from '../../../services/lists/lists';
import type { EntryRow } from '../../list/rows/rows';
import { elementPaths } from '../element-path';
import type { Placed } from '../elements';
import type { MnFilter } from './mn-caller';

/** A list of the page: measures of these origins. */
interface Section {
  readonly origins: readonly MeasureOrigin[];
  /** Keys of its heading, and of what their evaluations are called. */
  readonly titel: string;
  readonly label?: string;
  /** The module that makes them. Standard measures are switched on by the configuration. */
  readonly modul?: string;
}

/** In the order in which they are shown. */
const SECTIONS: readonly Section[] = [
  { origins: ['Standart'], titel: 'MN.LIST.titletype5' },
  {
    origins: ['ServiceCheck'],
    titel: 'MN.LIST.titletype1',
    label: 'MN.LIST.quality',
    modul: 'servicecheck',
  },
  {
    origins: ['Reinigung', 'Anlagen'],
    titel: 'MN.LIST.titletype2',
    label: 'MN.LIST.quality',
    modul: 'servicecheck',
  },
  {
    origins: ['QuickCheck'],
    titel: 'MN.LIST.titletype3',
    label: 'CHECK.name',
    modul: 'quickcheck',
  },
  { origins: ['zb'], titel: 'MN.LIST.titletype4', label: 'ZB.title2', modul: 'zustandsbewertung' },
];

export interface MnListRow extends EntryRow {
  readonly catid: number;
  readonly aid: number;
  readonly komp: number;
  readonly mn_art: MeasureOrigin;
}

const NO_MEASURE = { catid: 0, aid: 0, komp: 0, mn_art: 'Standart' } as const;

type Found = Pick<
  Row<'vrk_massnahmen'>,
  'id' | 'online_id' | 'beschreibung' | 'erledigt' | 'ultimatum' | 'stufe' | 'stufe_dup' | 'aid'
> &
  Placed & {
    readonly mn_art: MeasureOrigin;
    /** Names of its evaluation, its object and its category. */
    readonly qsname: string | null;
    readonly objekt: string | null;
    readonly kategorie: string | null;
  };

/**
 * The measures of the modules that the user has, below their headings; nothing without any. Standard ones stay
 * when they are switched off: they go up from here alone.
 */
export async function localMeasures(
  db: Db,
  translate: TranslateService,
  has: { standard: boolean; module: readonly string[] },
): Promise<MnListRow[]> {
  const sections = SECTIONS.filter(({ modul }) => !modul || has.module.includes(modul));
  const read = async (section: Section) => ({ ...section, rows: await measuresIn(db, section) });
  const lists = await Promise.all(sections.map(read));
  const shown = lists.filter(({ modul, rows }) => modul || has.standard || rows.length);
  if (!shown.some(({ rows }) => rows.length)) return [];
  return shown.flatMap(({ titel, rows }, i) => [
    heading(translate, titel, i, !rows.length),
    ...rows,
  ]);
}

/** What another page works on has measures of one origin. */
export function measuresOf(db: Db, where: MnFilter): Promise<MnListRow[]> {
  const section = SECTIONS.find(({ origins }) => origins.some((each) => each === where.mn_art));
  return measuresIn(db, section!, where);
}

/** What standard measures are for. With a text of the catalogue there are many of the same name. */
async function targetsOf(db: Db, measures: readonly Found[]): Promise<(measure: Found) => string> {
  const pathOf = await elementPaths(db, measures);
  return (measure) => {
    const path = pathOf(measure);
    const target = [measure.objekt, ...(path.length ? path : [measure.kategorie])];
    return target.filter(Boolean).join(', ');
  };
}

/** Without its evaluation a measure isn't listed. */
async function measuresIn(
  db: Db,
  { origins, label }: Section,
  where: MnFilter = {},
): Promise<MnListRow[]> {
  const { check }: Origin = MEASURE_ORIGINS[origins[0]];
  const join = check && `JOIN ${check.table} C ON C.${check.key} = M.aid`;
  const conditions = Object.keys(where).map((column) => `AND M."${column}" = ?`);
  const { rows } = await db.query<Found>({
    sql: `SELECT M.id, M.online_id, M.beschreibung, M.erledigt, M.ultimatum, M.stufe, M.stufe_dup,
        M.aid, M.mn_art, M.objekt_id, M.gebaeude_id, M.raum_id, M.anlage_id, M.teil_id,
        ${check ? `C.${check.name}` : 'NULL'} AS qsname,
        (SELECT kurzname FROM vrk_objekte WHERE id = M.objekt_id) AS objekt,
        (SELECT name FROM vrk_categories WHERE id = M.stufe) AS kategorie
      FROM vrk_massnahmen M ${join ?? ''}
      WHERE M.mn_art IN (SELECT value FROM json_each(?)) ${conditions.join(' ')}
      ORDER BY M.beschreibung`,
    parameters: [JSON.stringify(origins), ...Object.values(where)],
  });
  const owner = check ? ({ qsname }: Found) => qsname : await targetsOf(db, rows);
  return sortItems(rows, 'beschreibung', true).map((row) => ({
    id: row.id,
    online_id: row.online_id,
    title: row.beschreibung ?? '',
    lines: [
      // behind a long description it would be cut off
      { label: 'GENERAL.GENERAL.status', text: `${row.erledigt}%` },
      { label: 'MN.deadline', text: dateText(row.ultimatum) },
      { label, text: owner(row) },
    ],
    catid: row.stufe,
    komp: row.stufe_dup,
    aid: row.aid,
    mn_art: row.mn_art,
    selected: false,
    // the others go up with their evaluations
    fixed: row.mn_art !== 'Standart',
  }));
}

function heading(translate: TranslateService, titel: string, i: number, empty: boolean): MnListRow {
  return {
    id: -1 - i,
    online_id: 0,
    title: translate.instant(titel),
    lines: empty ? [{ text: translate.instant('MN.LIST.noinfo') }] : [],
    heading: 'liste',
    selected: false,
    fixed: true,
    ...NO_MEASURE,
  };
}
