import type { Db } from '../../../services/db/db.service';
import type { Row } from '../../../services/db/schema';
import { qb } from '../../../services/db/statements';
import { log } from '../../../services/tools/log';

export interface TipFile {
  readonly name: string;
  /** Place in the server's list, by which it is asked for. */
  readonly pos: number;
}

export interface Tip extends Pick<Row<'vrk_questions_tipps'>, 'id' | 'name' | 'beschreibung'> {
  readonly files: readonly TipFile[];
}

export async function loadTips(db: Db, question: number): Promise<Tip[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions_tipps')
      .select(['id', 'name', 'beschreibung', 'files'])
      .where('quest_id', '=', question)
      .orderBy('name'),
  );
  return rows.map((row) => ({ ...row, files: filesIn(row.files) }));
}

/** A list that can't be read is none: the tip itself is still worth reading. */
function filesIn(text: string | null): TipFile[] {
  try {
    const entries = JSON.parse(text || 'null') as { file?: unknown }[] | null;
    return (entries ?? []).flatMap((entry, pos) =>
      typeof entry?.file === 'string' ? { name: entry.file, pos } : [],
    );
  } catch (error) {
    log('files', error);
    return [];
  }
}
