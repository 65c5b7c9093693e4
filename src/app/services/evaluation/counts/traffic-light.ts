export type TrafficLight = 'rc' | 'yc' | 'gc';

/**
 * Red for nothing done, green for all, yellow for everything between. Where there is nothing to do, that
 * is green if the user has said so (`irrelevant`).
 */
export function getClass(anzahl: number, total: number, irrelevant = false): TrafficLight {
  if (anzahl === 0) return irrelevant && total === 0 ? 'gc' : 'rc';
  return anzahl > 0 && anzahl === total ? 'gc' : 'yc';
}
