import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { among, qb } from '../../../services/db/statements';
import { listIn } from '../../../services/lists/sent-list';
import { log } from '../../../services/log';
import { taskElements } from '../akt-items';
import type { TaskQuestion } from './answers';
import type { TaskElement, TaskElementKind } from './elements';
import { sequenceOf } from './tree';

export type TaskCategory = Pick<Row<'vrk_categories'>, 'id' | 'name' | 'ref' | 'level'>;

/** What an activity asks, about which elements. */
export interface Task {
  /** The activity's. */
  readonly name: string;
  /** What it is about. */
  readonly typ: TaskElementKind;
  readonly akt_id: number;
  readonly tx_id: number;
  /** "wartung" for maintenance. */
  readonly tx_typ: string;
  /** The elements in the order of the work, and as the server sends their places. */
  readonly secuency: readonly TaskElement[];
  readonly objekte: unknown;
  readonly questions: readonly TaskQuestion[];
  /** Of the second and third level. */
  readonly categories: readonly TaskCategory[];
}

type QuestionEntry = Readonly<Record<keyof TaskQuestion, unknown>>;

interface CategoryEntry {
  readonly id: number | string;
  readonly level: number | string;
  readonly fragen?: unknown;
}

/** Nothing when the activity has no task on the device, or one that can't be read. */
export async function loadTask(db: Db, akt_id: number): Promise<Task | undefined> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_tx')
      .innerJoin('vrk_aktivitaeten as akt', 'akt.akt_id', 'vrk_tx.akt_id')
      .select(['tx_id', 'tx_typ', 'tx_data', 'tx_catfirst', 'akt_name', 'qctyp'])
      .where('akt.akt_id', '=', akt_id)
      .orderBy('tx_id'),
  );
  const row = rows.at(0);
  const data = parsed<{ objekte?: unknown; secuency?: unknown }>(row?.tx_data);
  const entries = listIn<CategoryEntry>(parsed(row?.tx_catfirst));
  if (!row || !data || !entries) return undefined;
  return {
    // the column is declared as a number, but holds a text
    typ: taskElements(String(row.qctyp ?? '')).toLowerCase() as TaskElementKind,
    name: row.akt_name ?? '',
    akt_id,
    tx_id: row.tx_id,
    tx_typ: row.tx_typ ?? '',
    secuency: sequenceOf(data.secuency),
    objekte: data.objekte,
    questions: entries
      .filter(({ level }) => Number(level) === 3)
      .flatMap(({ fragen }) => listIn<QuestionEntry>(fragen) ?? [])
      .map(questionOf),
    categories: await categoriesOf(
      db,
      entries.map(({ id }) => Number(id)),
    ),
  };
}

function parsed<T>(text: string | null | undefined): T | undefined {
  try {
    return JSON.parse(text ?? '') as T;
  } catch (error) {
    log('vrk_tx', error);
    return undefined;
  }
}

function questionOf(fr: QuestionEntry): TaskQuestion {
  return {
    id: Number(fr.id),
    name: String(fr.name ?? ''),
    ref: Number(fr.ref),
    typ: String(fr.typ ?? ''),
    auswahl: String(fr.auswahl ?? ''),
    pflicht: Number(fr.pflicht) === 1,
    kommentar: String(fr.kommentar ?? ''),
  };
}

async function categoriesOf(db: Db, ids: readonly number[]): Promise<TaskCategory[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_categories')
      .select(['id', 'name', 'ref', 'level'])
      .where('id', 'in', among(ids))
      .orderBy('pos')
      .orderBy('id'),
  );
  return rows;
}

/** The object that an element lies in; 0 when the element is no longer on the device. */
export async function objectOf(db: Db, typ: TaskElementKind, id: number): Promise<number> {
  const objects = {
    anlage: qb.selectFrom('vrk_anlagen').select('objekt_id').where('id', '=', id),
    raum: qb.selectFrom('vrk_raumbuch').select('objekt_id').where('id', '=', id),
    teil: qb
      .selectFrom('vrk_anlagen_teile as T')
      .innerJoin('vrk_anlagen as A', 'A.id', 'T.anlage_id')
      .select('A.objekt_id')
      .where('T.id', '=', id),
  };
  if (typ === 'objekt') return id;
  if (typ === 'equipment') return 0;
  const { rows } = await db.query(objects[typ] as typeof objects.raum);
  return rows.at(0)?.objekt_id ?? 0;
}
