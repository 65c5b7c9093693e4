import type { Store } from '../store.ts';
import { day } from '../portfolio/day.ts';
import { addTask } from '../portfolio/task.ts';

/** The first activity of each kind of element: its id is this and the element's. */
const FIRST = { anlage: 5_000_000, raum: 6_000_000 };

export type Scanned = keyof typeof FIRST;

export const scannedId = (typ: Scanned, id: number) => FIRST[typ] + id;

export const SCANNED = {
  akt_name: 'Sichtprüfung und Reinigung',
  akt_besch: 'Auf Dichtheit und Geräusche achten.',
  akt_prio: 1,
  akt_instandhaltungstyp: 'Inspektion',
};

export const scannedTimes = () => ({
  akt_startdatum: `${day(0)} 00:00:00`,
  akt_enddatum: `${day(0)} 16:00:00`,
});

/** The activities that were made up for scanned codes become real ones as soon as somebody wants them. */
export function addScanned(store: Store, ids: readonly number[]): void {
  for (const akt_id of ids) {
    const typ = akt_id > FIRST.raum ? 'raum' : 'anlage';
    const id = akt_id - FIRST[typ];
    const known = 'SELECT 1 FROM vrk_aktivitaeten WHERE akt_id = ?';
    const element = 'SELECT 1 FROM server_elements WHERE typ = ? AND id = ?';
    if (id <= 0 || store.first(known, akt_id) || !store.first(element, typ, id)) continue;
    addTask(
      store,
      { akt_id, ...SCANNED, ...scannedTimes() },
      {
        kind: typ === 'raum' ? 'raume' : 'anlagen',
        elements: [{ typ, id }],
        topics: ['Zustand'],
      },
    );
  }
}
