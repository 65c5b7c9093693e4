import type { Row } from '../../db/schema';
import { sentReadings } from '../../meters/readings';
import { FAULT } from '../../records/defects';
import { METER } from '../../records/equipment';

/**
 * An evaluation, or a part of one, that went up before its defects and measures; `typ` tells its kind
 * where the reply has several.
 */
export interface ParentPair {
  readonly altID: number | string;
  readonly neuID: number | string;
  readonly typ?: string;
}

/** Its readings go as a text. */
export function meterEntry(row: Row<'vrk_energie'>) {
  return { ...METER.entry(row), verbrauch: sentReadings(row.verbrauch) };
}

/** A fault of a quick check. */
export function checkFaultEntry(row: Row<'vrk_stoerung'>) {
  const { gebaeude_id: _building, ...fault } = FAULT.entry(row);
  return { ...fault, akt_id: 0, quest_id: 0 };
}
