import type { Db } from '../../services/db/db.service';
import type { Row } from '../../services/db/schema';
import { qb } from '../../services/db/statements';
import { placesIn } from '../../services/lists/sent-list';
import { log } from '../../services/log';
import type { ServerFile } from '../files/server-files.service';

export interface Tip extends Pick<Row<'vrk_questions_tipps'>, 'id' | 'name' | 'beschreibung'> {
  readonly files: readonly ServerFile[];
}

export async function loadTips(db: Db, question: number): Promise<Tip[]> {
  const { rows } = await db.query(
    qb
      .selectFrom('vrk_questions_tipps')
      .select(['id', 'name', 'beschreibung', 'files'])
      .where('quest_id', '=', question)
      .orderBy('name'),
  );
  return rows.map((row) => ({ ...row, files: filesIn(row) }));
}

/** A list that can't be read is none: the tip itself is still worth reading. */
function filesIn({ id, files }: { id: number; files: string | null }): ServerFile[] {
  try {
    const entries = placesIn<{ file?: unknown }>(JSON.parse(files || 'null')) ?? [];
    return entries.flatMap(({ file } = {}, pos) =>
      // asked for by its place in the server's list
      typeof file === 'string' ? { func: 'getFile', params: { id, pos }, name: file } : [],
    );
  } catch (error) {
    log('files', error);
    return [];
  }
}
