import type { Evaluated } from '../../services/evaluation/answers/answers';

/** What measures, faults and defects call the kinds of elements. */
export const ELEMENT_NAMES: Readonly<Record<Evaluated['itemtyp'], string>> = {
  '': '',
  objekt_id: 'Objekt',
  gebaeude_id: 'Gebaeude',
  raum_id: 'Raum',
  anlage_id: 'Anlage',
  teil_id: 'Bauteil',
};
