import type { NewRow } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { day } from './day.ts';
import { type ElementRef, type TaskKind, elementsOf, taskData } from './task-elements.ts';
import { type Topic, questionnaire } from './task-questions.ts';

type ActivityRow = Omit<NewRow<'vrk_aktivitaeten'>, 'qctyp'> & { readonly qctyp?: string };

export interface Task {
  readonly kind: TaskKind;
  readonly elements: readonly ElementRef[];
  readonly topics: readonly Topic[];
}

/** Answers the activity's id. */
export const addActivity = (store: Store, { qctyp = '', ...row }: ActivityRow): number =>
  // the column is declared as a number, and holds a word
  store.insert('vrk_aktivitaeten', { akt_prio: 1, ...row, qctyp: qctyp as never });

/** An activity with questions about each of its elements. */
export function addTask(store: Store, row: ActivityRow, { kind, ...task }: Task): number {
  const elements = elementsOf(store, task.elements);
  const [first] = elements;
  const plant = kind === 'anlagen' && first ? first.id : 0;
  const akt_id = addActivity(store, {
    akt_reftyp: 'tk',
    akt_instandhaltungstyp: kind === 'anlagen' ? 'Wartung' : 'kein',
    akt_instandhaltungsrefid: plant,
    akt_instandhaltungsstandort: plant,
    akt_eqbarcodes: elements
      .map(({ barcode }) => barcode)
      .filter(Boolean)
      .join(),
    standort: first ? `<b>${escaped(first.name)}</b>` : '',
    qctyp: kind,
    ...row,
  });
  store.insert('vrk_tx', {
    akt_id,
    tx_bearbeiter: 1,
    tx_data: taskData(store, kind, elements),
    tx_typ: kind === 'anlagen' ? 'wartung' : 'aufgabe',
    tx_catfirst: questionnaire(store, task.topics),
    tx_user_erstellt: 6,
    tx_datum_erstellt: `${day(-14)} 08:00:00`,
    sort_id: row.sort_id ?? 0,
  });
  return akt_id;
}

/** For the texts that devices show as HTML. */
export const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
