import type { Db, DbService } from '../../db/db.service';
import { columnsOf, type NewRow, type TableName } from '../../db/schema';
import { type BatchElement, insertMany, qb } from '../../db/statements';
import type { PictureOwner } from '../../pictures/kinds';
import {
  type Answers,
  type ElementColumn,
  type Evaluation,
  type EvaluationKind,
  EVALUATIONS,
} from '../checks/kinds';
import { noteThere } from './photos-there';
import { type Frage, UNANSWERED } from './question';

/** Whose questions are answered: an element's, or those of a category of the check itself. */
export interface Evaluated {
  readonly typ: EvaluationKind;
  readonly check: number;
  readonly katref: number;
  /** `komp` of the questions. */
  readonly itemkompref: number;
  readonly itemtyp: ElementColumn | '';
  readonly itemref: number;
  /** The check's object. */
  readonly objekt_id: number;
}

/** An element of a check, whichever of its questions. A category of the check itself needs the rest too. */
export type EvaluatedElement = Pick<Evaluated, 'typ' | 'check' | 'itemtyp' | 'itemref'> &
  Partial<Evaluated>;

type Columns = Record<string, number>;

type Asked = Pick<Frage, 'id' | 'disabled'>;

/**
 * Makes the blank answer rows of the shown questions, unless they are there. Says whether there was
 * something to make.
 */
export async function makeAnswers(
  db: DbService,
  evaluated: Evaluated,
  questions: readonly Asked[],
): Promise<boolean> {
  // mostly there is nothing to make, and whoever waits for the questions needs no transaction
  if (!(await missingIn(db, evaluated, questions)).length) return false;
  return db.transaction(async (tx) => {
    const missing = await missingIn(tx, evaluated, questions);
    if (!missing.length) return false;
    await tx.querybatch([blankAnswers(evaluated, missing)]);
    return true;
  });
}

/** The questions, each once, that get a row. */
async function missingIn(
  db: Db,
  evaluated: Evaluated,
  questions: readonly Asked[],
): Promise<Asked[]> {
  const answers = answersOf(evaluated);
  const { rows } = await db.query<{ id: number }>(
    inTable(answers.table, groupOf(evaluated)).select(
      `${answers.question} as id` as 'questid as id',
    ),
  );
  const there = new Set(rows.map(({ id }) => id));
  const asked = new Map(questions.map((question) => [question.id, question]));
  return [...asked.values()].filter(({ id }) => !there.has(id));
}

/** A hidden question has no row when that stayed behind on the way from the server. */
export function blankAnswers(evaluated: Evaluated, questions: readonly Asked[]): BatchElement {
  const answers = answersOf(evaluated);
  const place = placeOf(evaluated, answers);
  return insertAll(
    answers.table,
    questions.map(({ id, disabled }) => ({
      ...place,
      ...UNANSWERED,
      [answers.question]: id,
      ...(disabled && hides(answers) && { hide: 1 }),
    })),
  );
}

/** Writes the answer as it stands in the question's record. */
export async function saveAnswer(db: Db, evaluated: Evaluated, frage: Frage): Promise<void> {
  const answers = answersOf(evaluated);
  const { jein, punkte, bemerkung, bilder, photoThere, fail = 0, nichtrelevant = 0 } = frage;
  const values = {
    ...{ jein, punkte, bemerkung, bilder, fail, nichtrelevant },
    ...(photoThere !== undefined && { bildernamen: noteThere(photoThere) }),
  };
  const columns: readonly string[] = columnsOf(answers.table);
  const known = Object.entries(values).filter(([name]) => columns.includes(name));
  if (hides(answers)) known.push(['hide', frage.disabled ? 1 : 0]);
  const { changes } = await db.query(
    qb
      .updateTable(answers.table as 'vrk_audit_questions')
      .set({
        ...Object.fromEntries(known),
        ...(answers.category && { [answers.category]: frage.ref }),
      })
      .where((eb) =>
        eb.and({
          ...ownerOf(evaluated),
          [answers.question]: frage.id,
        }),
      ),
  );
  if (!changes) throw new Error(`No answer row for question ${frage.id}`);
}

/** Whose the pictures of a question are, for the camera dialog; none where questions have none. */
export function picturesOf(evaluated: Evaluated, frage: Frage): PictureOwner | undefined {
  const { typ, check, itemkompref, itemtyp, itemref } = evaluated;
  const { elements, picturesOf }: Evaluation = EVALUATIONS[typ];
  const pfad = elements[itemtyp];
  const onlineid = picturesOf === 'check' ? check : itemkompref;
  return pfad ? { pfad, id: frage.id, onlineid, objekt_id: check, itemid: itemref } : undefined;
}

export function answersOf({ typ, itemkompref = -1 }: EvaluatedElement): Answers {
  const { answers, duplicates }: Evaluation = EVALUATIONS[typ];
  return duplicates && itemkompref !== -1 ? duplicates : answers;
}

/** What all answer rows about the element have in common, or those of the duplicate of a category. */
export function ownerOf(evaluated: EvaluatedElement): Columns {
  const { check, itemtyp, itemref, itemkompref = -1 } = evaluated;
  const { check: column, komp } = answersOf(evaluated);
  if (itemtyp) return { [column]: check, [itemtyp]: itemref };
  return { [column]: check, ...(komp && { [komp]: itemkompref }) };
}

/** Hidden questions of a general evaluation stand in the check itself. */
const hides = ({ table }: Answers) => (columnsOf(table) as readonly string[]).includes('hide');

/** What an answer row says about where it belongs. */
function placeOf(evaluated: Evaluated, { check, komp, category, object }: Answers): Columns {
  const { itemtyp, itemref } = evaluated;
  return {
    [check]: evaluated.check,
    ...(komp && { [komp]: evaluated.itemkompref }),
    ...(category && { [category]: evaluated.katref }),
    ...(itemtyp && { [itemtyp]: itemref }),
    // last, because the object can be the evaluated element itself
    ...(object && { [object]: evaluated.objekt_id }),
  };
}

function groupOf(evaluated: Evaluated): Columns {
  const answers = answersOf(evaluated);
  return pick(placeOf(evaluated, answers), [...answers.group, evaluated.itemtyp]);
}

function pick(columns: Columns, names: readonly (string | undefined)[]): Columns {
  return Object.fromEntries(Object.entries(columns).filter(([name]) => names.includes(name)));
}

const inTable = (table: TableName, where: Columns) =>
  qb.selectFrom(table as 'vrk_betrieb_questions').where((eb) => eb.and(where));

const insertAll = (table: TableName, rows: readonly Record<string, string | number>[]) =>
  insertMany(table, rows as unknown as readonly NewRow<TableName>[]);
