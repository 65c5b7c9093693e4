/*
 * Adds a service check over the rooms of an object that already exists, together with new
 * installations in the first of them. The check is created first, then every leaf category of
 * service and safety is duplicated for each ward, and the progress is counted at the end, when the
 * duplicates are there.
 */
import type { Store } from '../store.ts';
import { ROOTS, leavesOf } from './categories.ts';
import { addPackage, addServiceCheck } from './service-check.ts';
import { countProgress } from './service-check-answers.ts';
import { addDuplicate } from './service-check-findings.ts';
import type { ElementRef } from './task-elements.ts';

const INSTALLATIONS = 200;
const WARDS = 20;

/** A hospital that has each category once more for every ward, all its rooms, and installations. */
export function addLargeServiceCheck(store: Store, objekt_id: number): void {
  const name = 'Jahresprüfung Klinikum';
  // Floors have no floor above them in `geschoss`, so the condition leaves them out.
  const rooms = store.all<{ id: number }>(
    'SELECT id FROM vrk_raumbuch WHERE objekt_id = ? AND geschoss > 0 ORDER BY id',
    objekt_id,
  );
  const check = addServiceCheck(store, {
    name,
    template: 'Objektprüfung',
    variant: 'Standard',
    objekt_id,
    pakete_id: addPackage(store, objekt_id, name),
    answered: 20,
    rooms: rooms.map(({ id }) => id),
    plant: addPlant(store, objekt_id),
    done: INSTALLATIONS,
  });
  for (const { id } of [ROOTS.service, ROOTS.safety].flatMap(leavesOf))
    for (let ward = 1; ward <= WARDS; ward++) addDuplicate(store, check, id, `Station ${ward}`, 2);
  countProgress(store, check);
}

/** Installations in the first rooms, each with a component. */
function addPlant(store: Store, objekt_id: number): ElementRef[] {
  const categories = leavesOf(ROOTS.plant);
  const rooms = store.all<{ raum_id: number; geb_id: number }>(
    `SELECT id AS raum_id, gebaeude AS geb_id FROM vrk_raumbuch
     WHERE objekt_id = ? AND geschoss > 0 ORDER BY id LIMIT ?`,
    objekt_id,
    INSTALLATIONS,
  );
  // The categories come round again when there are more rooms than categories.
  return rooms.flatMap(({ raum_id, geb_id }, index): ElementRef[] => {
    const { id: tech_id, name } = categories[index % categories.length]!;
    // Cutting four characters removes the code and the blank: '461 Aufzugsanlagen' in the first
    // room gives 'Aufzugsanlagen 1'.
    const anlage_id = store.insert('vrk_anlagen', {
      objekt_id,
      raum_id,
      geb_id,
      tech_id,
      name: `${name.slice(4)} ${index + 1}`,
    });
    const part = { anlage_id, raum_id, tech_id, bezeichnung: 'Schaltkasten' };
    // Installation and component are separate elements of the check, so a room yields two.
    return [
      { typ: 'anlage', id: anlage_id },
      { typ: 'teil', id: store.insert('vrk_anlagen_teile', part) },
    ];
  });
}
