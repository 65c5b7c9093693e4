import type { Evaluated } from '../../services/evaluation/answers';
import type { MeasureOrigin } from '../../services/evaluation/measure-origins';
import type { MeasureInfo } from '../../services/parameters/parameters.service';

/** What measures, faults and defects call the kinds of elements. */
export const ELEMENT_NAMES: Readonly<Record<Evaluated['itemtyp'], string>> = {
  '': '',
  objekt_id: 'Objekt',
  gebaeude_id: 'Gebaeude',
  raum_id: 'Raum',
  anlage_id: 'Anlage',
  teil_id: 'Bauteil',
};

/** What a new measure for an element of a check starts with, or for one of its questions. */
export function measureInfo(
  { check, katref, itemtyp, itemref, objekt_id }: Evaluated,
  reftyp: MeasureOrigin,
  questid = 0,
): MeasureInfo {
  return {
    mid: 0,
    catid: katref,
    selectedObjekt_id: objekt_id,
    reftyp,
    refid: check,
    komp: check,
    questid,
    selectedItem: itemref,
    typ: ELEMENT_NAMES[itemtyp],
  };
}
