import type { EntryRow } from '../list/rows/rows';
import { AUSGABE, type Key } from './keys';

export interface KeyRow extends EntryRow {
  readonly key: Key;
}

/** One of which nothing is in the deposit can't be given out. */
export function keyRow(key: Key, istausgabe: number): KeyRow {
  const { id, bezeichnung, stueckzahl, status, max } = key;
  const closed = istausgabe === AUSGABE && !max;
  const lines = [
    { label: 'SCHLUESSEL.status', text: status },
    ...(closed ? [{ label: 'SCHLUESSEL.available', text: '0' }] : []),
  ];
  const title = stueckzahl > 0 ? `${bezeichnung} (${stueckzahl})` : bezeichnung;
  return { id, online_id: id, title, lines, selected: false, closed, key };
}
