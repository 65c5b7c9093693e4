import type { Store } from '../../../platform/store';
import type { ToolsService } from '../../state/tools.service';
import { firstBuilding, type Named } from '../groups';

/** Missing until a building is chosen in the object; 0 is the choice of none. */
const BUILDING = 'defaultgebaeudeid';

/** The other pages of data collection open with it too, also after a restart; 0 is none. */
export async function rememberObject(
  store: Store,
  tools: ToolsService,
  id: number,
): Promise<number> {
  if (!id || id !== tools.DefaultObjektId()) await store.remove(BUILDING);
  tools.DefaultObjektId.set(id);
  await store.set('defaultobjektid', `${id}`);
  return id;
}

/** The same for a building of that object, as long as the object stays chosen; without an id it is open again. */
export function rememberBuilding(store: Store, id?: number): Promise<void> {
  return id === undefined ? store.remove(BUILDING) : store.set(BUILDING, `${id}`);
}

export const choseNoBuilding = (store: Store): boolean => store.get(BUILDING) === '0';

/** The building to begin with; 0 is none. */
export function lastBuilding(store: Store, buildings: readonly Named[]): number {
  return choseNoBuilding(store) ? 0 : firstBuilding(buildings, Number(store.get(BUILDING)));
}
