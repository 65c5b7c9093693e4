import { sql } from 'kysely';

import type { Db } from '../../db/db.service';
import { qb } from '../../db/statements';
import { sentChecks } from './sent-checks';

/**
 * The service checks in which an answer lacks the photo or the remark that it needs, with the categories
 * where it does. What the server has already can't be completed here any more.
 */
export async function lackingChecks(db: Db): Promise<ReadonlyMap<number, readonly string[]>> {
  const origins = qb
    .selectFrom('vrk_audit_questions as answer')
    .leftJoin('vrk_questions as question', 'question.id', 'answer.questid')
    .leftJoin('vrk_categories as category', 'category.id', 'question.ref')
    .select(['answer.auditid as id', 'category.name', sql<string | null>`NULL`.as('duplicate')])
    .where('answer.fail', '>', 0);
  const duplicates = qb
    .selectFrom('vrk_audit_questions_dup as answer')
    .leftJoin('vrk_categories as category', 'category.id', 'answer.kid')
    .leftJoin('vrk_audit_questions_dup_cat as duplicate', 'duplicate.id', 'answer.komponente')
    .select(['answer.aid as id', 'category.name', 'duplicate.name as duplicate'])
    .where('answer.fail', '>', 0);
  const { rows } = await db.query(origins.union(duplicates));
  const sent = await sentChecks(db, 'servicecheck');
  const found = new Map<number, string[]>();
  for (const { id, name, duplicate } of rows) {
    if (sent.has(id)) continue;
    const categories = found.get(id) ?? [];
    found.set(id, categories);
    if (name) categories.push(duplicate ? `${name} [${duplicate}]` : name);
  }
  return found;
}
