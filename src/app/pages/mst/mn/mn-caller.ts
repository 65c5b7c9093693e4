import type { Row } from '../../../services/db/schema';
import type {
  MeasureInfo,
  MeasuresOf,
  ParametersService,
} from '../../../services/state/parameters.service';
import type { Caller } from '../open-list.service';

/** Values that measures have in these columns. */
export type MnFilter = Partial<Row<'vrk_massnahmen'>>;

type Of = Pick<MeasuresOf, 'aid' | 'catid' | 'komp'>;

/** What tells the measures of an evaluation's category or element, by the kind of the evaluation. */
const FILTERS: Readonly<Record<MeasuresOf['typ'], (of: Of) => MnFilter>> = {
  qs: ({ aid, catid, komp }) => ({ aid, stufe: catid, stufe_dup: komp }),
  bw: ({ komp }) => ({ bewertung_id: komp }),
  qc: ({ aid }) => ({ aid }),
  zb: ({ aid, catid }) => ({ aid, stufe: catid }),
};

const ELEMENTS = ['raum_id', 'anlage_id', 'teil_id', 'gebaeude_id', 'objekt_id'] as const;

/** The page that wants the measures of what it evaluates, if one does. It is asked once. */
export function mnCaller(navParams: ParametersService): Caller<MnFilter, MeasureInfo> | undefined {
  const start = navParams.getParam('mninfo');
  const typ = navParams.getParam('typ') ?? '';
  if (!start || !Object.hasOwn(FILTERS, typ)) return undefined;
  const number = (name: keyof Of | 'selectedItem') => navParams.getParam(name) ?? 0;
  const of = { aid: number('aid'), catid: number('catid'), komp: number('komp') };
  const element = ELEMENTS.find((each) => each === navParams.getParam('selectedItemTyp'));
  const where = {
    // evaluations of different kinds have the same numbers
    mn_art: start.reftyp,
    ...FILTERS[typ as MeasuresOf['typ']](of),
    ...(element && { [element]: number('selectedItem') }),
  };
  void navParams.ParamsReset();
  return { where, start };
}
