export type TrafficLight = 'rc' | 'yc' | 'gc';

/** Red for nothing done, green for all, yellow for everything between. */
export function getClass(anzahl: number, total: number): TrafficLight {
  if (anzahl === 0) return 'rc';
  return anzahl > 0 && anzahl === total ? 'gc' : 'yc';
}
