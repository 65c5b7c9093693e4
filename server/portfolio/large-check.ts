/*
 * Adds one big object, floor by floor, collects the ids of its rooms and hands them to a quick
 * check. The object is a copy of the first one in the table, so at least one must be there
 * already.
 */
import type { Store } from '../store.ts';
import { ROOTS, categoryNamed } from './categories.ts';
import { LARGE_TEMPLATE_ROOMS } from './questions.ts';
import { addQuickCheck } from './quick-check.ts';

const FLOORS = 10;
const ROOMS_ON_A_FLOOR = 50;

/** A hospital with 500 rooms, and a quick check that asks 40 questions of each. Answers the hospital's id. */
export function addLargeCheck(store: Store): number {
  // Without `id` in the copy, the insert doesn't bring the old object's id along.
  const { id: _, ...school } = store.rows('vrk_objekte')[0]!;
  const kurzname = 'Klinikum Nordring';
  const objekt_id = store.insert('vrk_objekte', { ...school, kurzname, name: kurzname });
  store.insert('vrk_objekte_groups', { objekt_id, g_id: 1 });
  const gebaeude = store.insert('vrk_raumbuch_gebaeude', { objekt_id, bezeichnung: 'Bettenhaus' });

  const elements: number[] = [];
  for (let floor = 1; floor <= FLOORS; floor++) {
    const place = { objekt_id, gebaeude };
    // A floor is a row of the same table as its rooms, which need its id in `geschoss`.
    const geschoss = store.insert('vrk_raumbuch', {
      ...place,
      bezeichnung: `Ebene ${floor}`,
      tech_id: 0,
    });
    for (let number = 1; number <= ROOMS_ON_A_FLOOR; number++) {
      const kind = LARGE_TEMPLATE_ROOMS[number % LARGE_TEMPLATE_ROOMS.length]!;
      elements.push(
        store.insert('vrk_raumbuch', {
          ...place,
          geschoss,
          bezeichnung: `${floor}.${String(number).padStart(2, '0')} ${kind}`,
          tech_id: categoryNamed(ROOTS.rooms, kind).id,
        }),
      );
    }
  }
  // With 500 rooms, 480 are done and 20 are left open.
  addQuickCheck(store, {
    name: 'Begehung Klinikum',
    template: 'Große Begehung',
    objekt_id,
    elements,
    done: elements.length - 20,
  });
  return objekt_id;
}
