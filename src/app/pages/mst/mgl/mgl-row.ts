import { dateText } from '../../../components/datum/date-text';
import type { EntryRow } from '../../list/rows/rows';
import type { Placed } from '../elements';

/** What lists show of a defect, on the device and in a search on the server. */
export interface MglInList extends Placed {
  readonly beschreibung: string | null;
  /** The deadline. */
  readonly datum: string;
  /** Name of the object. */
  readonly objekt: string | null;
}

export function mglRow(
  defect: MglInList,
  elementText: (record: Placed) => string,
): Pick<EntryRow, 'title' | 'lines'> {
  return {
    title: defect.beschreibung ?? '',
    lines: [
      { label: 'GENERAL.FM.object', text: defect.objekt },
      { label: 'MANGEL.deadline', text: dateText(defect.datum) },
      { label: 'MANGEL.type', text: elementText(defect) },
    ],
  };
}
