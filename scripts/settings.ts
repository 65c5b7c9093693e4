import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';

import { EMPTY, type Environment } from '../src/environments/settings.ts';
import { giveUp } from './give-up.ts';

/** The settings of a build that is handed out, from the file that TARVO_SETTINGS names. */
export function readSettings(): Environment | undefined {
  const file = process.env['TARVO_SETTINGS'];
  if (!file) return undefined;
  try {
    return settingsFrom(readFileSync(file, 'utf8'));
  } catch (error) {
    return giveUp(`The settings in ${resolve(file)} can't be used: ${(error as Error).message}`);
  }
}

export function settingsFrom(json: string): Environment {
  return fill(JSON.parse(json), EMPTY, '');
}

/** Puts the given values in place of the empty ones. */
function fill<T>(given: unknown, empty: T, name: string): T {
  if (kindOf(given) !== kindOf(empty))
    throw new Error(`${name || 'the file'} must hold ${kindOf(empty)}`);
  if (kindOf(empty) !== 'an object') return given as T;

  const known = empty as Record<string, unknown>;
  const values = Object.entries(given as object).map(([key, value]) => {
    const path = name ? `${name}.${key}` : key;
    if (!Object.hasOwn(known, key)) throw new Error(`there is no setting "${path}"`);
    return [key, fill(value, known[key], path)];
  });
  return { ...empty, ...Object.fromEntries(values) };
}

function kindOf(value: unknown): string {
  if (Array.isArray(value))
    return value.every((entry) => typeof entry === 'string') ? 'a list of texts' : 'something else';
  if (value === null) return 'nothing';
  const kinds = { string: 'a text', boolean: 'true or false', object: 'an object' };
  return kinds[typeof value as keyof typeof kinds] ?? 'something else';
}
