import type { TableName } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { fieldsOf } from './fields.ts';

/**
 * A place for a record that is written by hand, in one of the first three objects, which are there at
 * every scale: buildings and rooms by name, installations and components by their position.
 */
export type Place =
  | readonly [kind: 'objekt', objekt_id: number]
  | readonly [kind: 'gebaeude' | 'raum', objekt_id: number, name: string]
  | readonly [kind: 'anlage' | 'teil', objekt_id: number, position: number];

const PLACES = {
  gebaeude: 'SELECT id FROM vrk_raumbuch_gebaeude WHERE objekt_id = ? AND bezeichnung = ?',
  raum: `SELECT id FROM vrk_raumbuch WHERE objekt_id = ? AND geschoss > 0 AND NOT archiviert
    AND bezeichnung LIKE '%' || ? ORDER BY id`,
  anlage:
    'SELECT id FROM vrk_anlagen WHERE objekt_id = ? AND NOT archiviert ORDER BY id LIMIT 1 OFFSET ?',
  teil: `SELECT T.id FROM vrk_anlagen_teile T JOIN vrk_anlagen A ON A.id = T.anlage_id
    WHERE A.objekt_id = ? AND NOT A.archiviert ORDER BY T.id LIMIT 1 OFFSET ?`,
};

/** A small account has fewer installations: what belongs to a missing one moves to its object. */
export function placed(store: Store, [kind, objekt_id, which]: Place) {
  const found =
    kind === 'objekt' ? undefined : store.first<{ id: number }>(PLACES[kind], objekt_id, which);
  return found ? { kind, id: found.id } : { kind: 'objekt' as const, id: objekt_id };
}

export type Urgency = 'hoch' | 'mittel' | 'niedrig';

export const priorityId = (store: Store, typ: number, name: Urgency): number =>
  store.first<{ id: number }>(
    'SELECT id FROM vrk_prioritaeten WHERE typ = ? AND name = ?',
    typ,
    name,
  )!.id;

export const setting = (store: Store, key: string): string =>
  store.first<{ value: string }>('SELECT value FROM vrk_config WHERE key = ?', key)!.value;

/** Values of user-defined fields by the names of the fields. */
export function addNamedValues(
  store: Store,
  table: TableName,
  kind: string,
  target_id: number,
  values: Readonly<Record<string, string>> = {},
): void {
  for (const [name, value] of Object.entries(values)) {
    const spez_id = fieldsOf(kind).find((field) => field.name === name)!.id;
    store.run(
      `INSERT INTO ${table} (target_id, spez_id, value) VALUES (?, ?, ?)`,
      target_id,
      spez_id,
      value,
    );
  }
}

/** A colleague who can't sign in here has the record on a device, so that nobody else is offered it. */
export const lock = (store: Store, kind: string, id: number) =>
  store.run('INSERT INTO server_locks VALUES (?, ?, ?)', kind, id, 3);
