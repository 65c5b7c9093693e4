import type { Store } from '../../platform/store';
import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { sortItems } from '../../services/lists/lists';
import type { Choice } from '../../services/lists/search';
import { rememberObject } from '../../services/places/collection/last-choice';
import { checkObjectinBearbeitung } from '../../services/places/objects';
import type { ToolsService } from '../../services/state/tools.service';

/** What the pages of data collection offer: the objects that are out for it on this device. */
export async function offeredObjects(db: Db): Promise<Choice[]> {
  const objects = qb
    .selectFrom('vrk_objekte')
    .select(['id', 'kurzname as name'])
    .where('in_bearbeitung', '=', 1);
  return sortItems((await db.query(objects)).rows, 'name', true);
}

/**
 * The object that a page opens with: `wanted`, else the one chosen last on any page of data
 * collection. One that isn't out any more is forgotten; 0 is none.
 */
export async function activeObject(
  db: Db,
  store: Store,
  tools: ToolsService,
  wanted = 0,
): Promise<number> {
  for (const id of [wanted, tools.DefaultObjektId()])
    if (id > 0 && (await checkObjectinBearbeitung(db, id))) return rememberObject(store, tools, id);
  return rememberObject(store, tools, 0);
}
