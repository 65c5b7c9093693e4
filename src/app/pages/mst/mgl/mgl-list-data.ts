import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { DefectInfo, ParametersService } from '../../../services/state/parameters.service';
import type { EntryRow } from '../../list/rows/rows';
import { elementTexts, placeCalled } from '../elements';
import type { Caller } from '../open-list.service';
import { mglRow } from './mgl-row';

const FILTERS = [
  'objekt_id',
  'gebaeude_id',
  'raum_id',
  'anlage_id',
  'teil_id',
  'qc_id',
  'qs_id',
  'zb_id',
  'akt_id',
] as const;

/** What defects are on, and the evaluation or activity in which they were found. */
type MglFilter = { readonly [column in (typeof FILTERS)[number]]?: number };

export interface MglListRow extends EntryRow {
  /** Number of its photos. */
  readonly bilder: number;
}

/** The page that wants the defects of one element or evaluation, if one does. It is asked once. */
export function mglCaller(navParams: ParametersService): Caller<MglFilter, DefectInfo> | undefined {
  const start = navParams.takeParam('defects');
  return start && { where: defectsOf(start), start };
}

/** A quick check asks for one of its elements, other evaluations and activities for all they have. */
function defectsOf({ typ, selectedItem, ref_id, ref_typ }: DefectInfo): MglFilter {
  const element = { [placeCalled(typ).column]: selectedItem };
  if (!ref_typ) return element;
  return { ...(ref_typ === 'qc_id' ? element : {}), [ref_typ]: ref_id };
}

/** The defects on the device, by their deadlines. */
export async function localDefects(
  db: Db,
  translate: TranslateService,
  where: MglFilter = {},
): Promise<MglListRow[]> {
  let defects = qb
    .selectFrom('vrk_mangel as mgl')
    // it may have left the device before the defect
    .leftJoin('vrk_objekte as objekt', 'objekt.id', 'mgl.objekt_id')
    .select(['mgl.id', 'mgl.online_id', 'mgl.bezeichnung as beschreibung', 'mgl.datum'])
    .select(['mgl.bilder', 'mgl.objekt_id', 'mgl.gebaeude_id', 'mgl.raum_id', 'mgl.anlage_id'])
    .select(['mgl.teil_id', 'objekt.kurzname as objekt'])
    .orderBy('mgl.datum')
    .orderBy('mgl.bezeichnung');
  for (const column of FILTERS) {
    const value = where[column];
    if (value !== undefined) defects = defects.where(`mgl.${column}`, '=', value);
  }
  const { rows } = await db.query(defects);
  const elementText = await elementTexts(db, translate, rows);
  return rows.map(({ id, online_id, bilder, ...defect }) => ({
    ...mglRow(defect, elementText),
    id,
    online_id: online_id ?? 0,
    bilder,
    selected: false,
  }));
}
