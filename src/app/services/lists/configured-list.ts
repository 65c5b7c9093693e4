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
    return Object.values(JSON.parse(value) as Entry[]).map((entry) => ({
      ...entry,
      id: Number(entry.id),
    }));
  } catch (error) {
    log('configuredList', error);
    return [];
  }
}
