import type { Db } from '../../services/db/db.service';
import { qb } from '../../services/db/statements';
import { PLACES } from '../../services/elements/kinds';
import type { Meter, MeterKind } from '../../services/meters/meters';

/** What a meter can be at, each with the key of its name. */
export const METER_PLACES: readonly { readonly id: MeterKind; readonly label: string }[] = [
  PLACES.objekte,
  PLACES.raeume,
  PLACES.anlagen,
].map(({ typ, label }) => ({ id: typ, label }));

type MeterPlace = Pick<Meter, 'objekt_id' | 'geb_id' | 'raum_id' | 'anlage_id'>;

export const placeIn = ({ objekt_id, geb_id, raum_id, anlage_id }: MeterPlace): MeterPlace => ({
  objekt_id,
  geb_id,
  raum_id,
  anlage_id,
});

/** The meter at another place: what belonged to the old one goes, and is to be chosen anew. */
export function moved(meter: Meter, typ: MeterKind, to: Partial<Meter>): Meter {
  const objekt = 'objekt_id' in to ? { geb_id: 0 } : {};
  const inside = 'objekt_id' in to || 'geb_id' in to ? { raum_id: 0, anlage_id: 0 } : {};
  const next = { ...meter, ...objekt, ...inside, ...to };
  return {
    ...next,
    raum_id: typ === 'raum' ? next.raum_id : 0,
    anlage_id: typ === 'anlage' ? next.anlage_id : 0,
  };
}

/** Keys of the names of what has to be chosen before the meter can be saved. */
export function missingIn(
  { objekt_id, geb_id, raum_id, anlage_id }: Meter,
  typ: MeterKind,
): string[] {
  if (!objekt_id) return ['GENERAL.FM.object'];
  if (typ === 'raum' && !raum_id) return [geb_id ? 'GENERAL.FM.room' : 'GENERAL.FM.building'];
  return typ === 'anlage' && !anlage_id ? ['ANLAGEN.unit'] : [];
}

/** The name of its room or installation; nothing where the device doesn't know it. */
export async function placeName(
  db: Db,
  { raum_id, anlage_id }: Pick<Meter, 'raum_id' | 'anlage_id'>,
): Promise<string | undefined> {
  const { rows } = anlage_id
    ? await db.query(qb.selectFrom('vrk_anlagen').select('name').where('id', '=', anlage_id))
    : await db.query(
        qb.selectFrom('vrk_raumbuch').select('bezeichnung as name').where('id', '=', raum_id),
      );
  return rows.at(0)?.name;
}
