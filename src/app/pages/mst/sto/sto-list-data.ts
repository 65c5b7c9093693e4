import type { TranslateService } from '@ngx-translate/core';

import type { Db } from '../../../services/db/db.service';
import { qb } from '../../../services/db/statements';
import type { FaultInfo, ParametersService } from '../../../services/state/parameters.service';
import type { EntryRow } from '../../list/rows/rows';
import { elementTexts, placeCalled } from '../elements';
import type { Caller } from '../open-list.service';
import { getPrio } from '../priorities';
import { stoRow } from './sto-row';

const FILTERS = ['objekt_id', 'raum_id', 'anlage_id', 'teil_id', 'ref_id', 'akt_id'] as const;

/** What faults are on, and the quick check or activity in which they were found. */
type StoFilter = { readonly [column in (typeof FILTERS)[number]]?: number };

/** The page that wants the faults of one element, if one does. It is asked once. */
export function stoCaller(navParams: ParametersService): Caller<StoFilter, FaultInfo> | undefined {
  const start = navParams.takeParam('faults');
  return start && { where: faultsOf(start), start };
}

/** A register wants all that is on an element. */
function faultsOf({ typ, selectedItem, ref_id, akt_id }: FaultInfo): StoFilter {
  const element = { [placeCalled(typ).column]: selectedItem };
  return { ...element, ...(akt_id > 0 ? { akt_id } : ref_id > 0 && { ref_id }) };
}

/** The faults on the device, the most urgent ones first. */
export async function localFaults(
  db: Db,
  translate: TranslateService,
  where: StoFilter = {},
): Promise<EntryRow[]> {
  let faults = qb
    .selectFrom('vrk_stoerung as sto')
    // it may have left the device before the fault
    .leftJoin('vrk_objekte as objekt', 'objekt.id', 'sto.objekt_id')
    .select(['sto.id', 'sto.online_id', 'sto.nr', 'sto.beschreibung', 'sto.datum'])
    .select(['sto.st_prioritaet', 'sto.objekt_id', 'sto.geb_id as gebaeude_id', 'sto.raum_id'])
    .select(['sto.anlage_id', 'sto.teil_id'])
    .select('objekt.kurzname as objekt')
    .orderBy('sto.datum')
    .orderBy('sto.beschreibung');
  for (const column of FILTERS) {
    const value = where[column];
    if (value !== undefined) faults = faults.where(`sto.${column}`, '=', value);
  }
  const [{ rows }, prios] = await Promise.all([db.query(faults), getPrio(db, translate, '1')]);
  const elementText = await elementTexts(db, translate, rows);
  return rows.map(({ id, ...fault }) => {
    const online_id = fault.online_id ?? 0;
    const shown = stoRow({ ...fault, online_id }, prios, elementText);
    return { ...shown, id, online_id, selected: false };
  });
}
