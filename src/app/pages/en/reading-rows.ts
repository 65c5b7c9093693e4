import { dateText } from '../../components/datum/date-text';
import { sortItems } from '../../services/lists/lists';
import { type Reading, storedNumber } from '../../services/meters/readings';

/** Whatever the app's language is. */
const GERMAN = new Intl.NumberFormat('de-DE', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});

/** The readings as the screen shows them, the latest first. */
export function readingRows(readings: readonly Reading[]) {
  return sortItems([...readings], 'ev_datum', false).map(
    ({ id, ev_datum, ev_bemerkung, ev_zaehlerstand, online_id }) => {
      const number = storedNumber(ev_zaehlerstand);
      return {
        id,
        date: dateText(ev_datum),
        // what is no number stays as it came
        stand: Number.isNaN(number) ? ev_zaehlerstand : GERMAN.format(number),
        bemerkung: ev_bemerkung,
        known: Number(online_id) !== 0,
      };
    },
  );
}
