import type { Row } from '../db/schema';
import type { ELEMENTS } from '../elements/kinds';
import { MEASURE_ORIGINS, type MeasureOrigin } from '../evaluation/checks/measure-origins';
import { listIn } from '../lists/sent-list';

type PicturesOf<K extends keyof typeof ELEMENTS> = (typeof ELEMENTS)[K]['bilder'][number];

type Fault = Pick<Row<'vrk_stoerung'>, 'akt_id' | 'ref_id'>;
type Defect = Pick<Row<'vrk_mangel'>, 'qc_id' | 'zb_id'>;

/** The kind of a fault's photos, and so their folder: what it was found in decides. */
export function faultPictures({ akt_id, ref_id }: Fault): PicturesOf<'stoerungen'> {
  if (akt_id > 0) return 'aktstobilder';
  return ref_id > 0 ? 'qcstobilder' : 'stobilder';
}

/** The same for a defect. */
export function defectPictures({ qc_id, zb_id }: Defect): PicturesOf<'mangel'> {
  if (qc_id > 0) return 'qcmglbilder';
  return zb_id > 0 ? 'zbmglbilder' : 'mglbilder';
}

/** The same for a measure. */
export function measurePictures({
  mn_art,
}: Pick<Row<'vrk_massnahmen'>, 'mn_art'>): PicturesOf<'massnahmen'> {
  // the server may name an origin that is new
  return MEASURE_ORIGINS[mn_art as MeasureOrigin]?.bilder ?? 'mnbilder';
}

/** The names of the server's own pictures of a record, which it sends as a JSON list. */
export function namesIn(bilderliste: string | null): string[] {
  try {
    return (listIn(JSON.parse(bilderliste || '[]')) ?? []).map(String);
  } catch {
    return [];
  }
}
