import type { Store } from '../store.ts';

const SIX = ['#7f0000', '#b00020', '#e65100', '#f9a825', '#7cb342', '#2e7d32'];

/** Name, points, colours from worst to best, whether they are school grades. */
const SCALES = [
  ['Ampel', 3, ['#b00020', '#e65100', '#f9a825', '#2e7d32'], 0],
  ['Standard', 5, SIX, 0],
  [
    'Schulnoten',
    6,
    ['#9e9e9e', '#2e7d32', '#7cb342', '#f9a825', '#e65100', '#b00020', '#7f0000'],
    1,
  ],
  // numbers, but in service checks rooms and installations are rated in its levels
  ['Fehlerzahl', 500, SIX, 0],
] as const;

export const GRADES = SCALES.findIndex(([, , , grades]) => grades) + 1;

export function addScales(store: Store): void {
  for (const [name, maxpoints, colours, stufen_noten] of SCALES) {
    const failing = (index: number) =>
      stufen_noten ? index > colours.length - 3 : index < colours.length / 3;
    const levels = JSON.stringify(
      colours.map((color, index) => ({ color, pflicht: failing(index) ? 1 : 0 })),
    );
    const stufen_id = store.insert('vrk_variants_stufen', {
      stufen_name: name,
      stufen_value: levels,
      stufen_noten,
      // Points count five times here, grades and failure counts as they are.
      stufen_maxpoints: stufen_noten || maxpoints === 500 ? maxpoints : maxpoints * 5,
    });
    store.insert('vrk_variants', {
      name,
      maxpoints,
      owner: 1,
      content: levels,
      stufen_id,
      stufen_noten,
    });
  }
}
