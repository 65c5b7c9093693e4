import { dateText } from '../../components/datum/date-text';
import { sortItems } from '../../services/lists/lists';
import { standText } from '../../services/meters/reading-text';
import type { Reading } from '../../services/meters/readings';

/** The readings as the screen shows them, the latest first. */
export function readingRows(readings: readonly Reading[]) {
  return sortItems([...readings], 'ev_datum', false).map((reading) => ({
    id: reading.id,
    date: dateText(reading.ev_datum),
    stand: standText(reading),
    bemerkung: reading.ev_bemerkung,
    known: Number(reading.online_id) !== 0,
  }));
}
