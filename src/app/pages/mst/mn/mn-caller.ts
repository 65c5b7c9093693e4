import type { Row } from '../../../services/db/schema';
import type { MeasureOrigin } from '../../../services/evaluation/checks/measure-origins';
import type { MeasureInfo, ParametersService } from '../../../services/state/parameters.service';
import { placeCalled } from '../elements';
import type { Caller } from '../open-list.service';

/** Values that measures have in these columns. */
export type MnFilter = Partial<Row<'vrk_massnahmen'>>;

type Filter = (of: MeasureInfo) => MnFilter;

const ofRating: Filter = ({ komp }) => ({ bewertung_id: komp });

/** What tells the measures of an evaluation, or of its category. */
const FILTERS: Readonly<Record<MeasureOrigin, Filter>> = {
  ServiceCheck: ({ refid, catid, komp }) => ({ aid: refid, stufe: catid, stufe_dup: komp }),
  Reinigung: ofRating,
  Anlagen: ofRating,
  QuickCheck: ({ refid }) => ({ aid: refid }),
  zb: ({ refid, catid }) => ({ aid: refid, stufe: catid }),
  Standart: () => ({}),
};

/** The page that wants the measures of what it evaluates, if one does. It is asked once. */
export function mnCaller(navParams: ParametersService): Caller<MnFilter, MeasureInfo> | undefined {
  const start = navParams.takeParam('measures');
  if (!start) return undefined;
  const { reftyp: mn_art, typ, selectedItem } = start;
  const element = typ && { [placeCalled(typ).column]: selectedItem };
  // evaluations of different kinds have the same numbers
  return { where: { mn_art, ...FILTERS[mn_art](start), ...element }, start };
}
