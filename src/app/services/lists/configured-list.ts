import { log } from '../log';

interface Configured {
  readonly id: number;
  readonly name: string;
}

/**
 * The choices that a configuration value holds as JSON. Their ids may be texts there, those of
 * records are numbers. A value that can't be read offers nothing.
 */
export function configuredList<Entry extends Configured>(value: string): Entry[] {
  if (!value) return [];
  try {
    return Object.values(JSON.parse(value) as Entry[])
      .map((entry) => ({ ...entry, id: numberOf(entry.id) }))
      .filter(({ id }) => !Number.isNaN(id));
  } catch (error) {
    log('configuredList', error);
    return [];
  }
}

/** Notifiers from outside have their name behind it: "5_abc". */
function numberOf(id: number | string): number {
  const number = Number(id);
  return Number.isNaN(number) ? Number.parseInt(`${id}`) : number;
}
