import type { Row } from '../../db/schema';
import {
  MEASURE_ORIGINS,
  type MeasureOrigin,
  type Parent,
} from '../../evaluation/checks/measure-origins';
import { parseNumber } from '../../formats/numbers';
import { MEASURE } from '../../records/defects';
import type { ParentPair } from './module-records';

type Measure = Row<'vrk_massnahmen'>;

/** `pairs` is what the server replied to the upload of the evaluations that the measures are of. */
export function measureEntry(row: Measure, pairs: readonly ParentPair[] = []) {
  const { erstellt, adress_id, infoan, gebaeude_id, bewertung_id, ...first } = MEASURE.entry(row);
  const added = { kosten: costsOf(row), appmn_id: row.id, done_mailsend: 0 };
  const entry = { ...first, ...added, erstellt, adress_id, infoan, gebaeude_id, bewertung_id };
  if (row.mn_art === 'Standart') return { ...entry, aid: 0 };
  return { ...entry, ...newParents(row, pairs) };
}

/** They are kept as they were typed. Where that could mean two numbers, nobody decides here. */
function costsOf({ kosten }: Measure): Measure['kosten'] {
  if (typeof kosten !== 'string') return kosten;
  const [number, other] = parseNumber(kosten, 'decimal', 'de');
  return number && !other ? Number(number) : kosten;
}

/** By column the ids that the server has just given to what the measure belongs to. */
export function newParents(
  row: Measure,
  pairs: readonly ParentPair[],
): Partial<Record<Parent['column'], number>> {
  const { parents }: { parents: readonly Parent[] } = MEASURE_ORIGINS[row.mn_art as MeasureOrigin];
  const found = parents.flatMap(({ column, typ, element }) => {
    if (element && !row[element]) return [];
    const pair = pairs.find((each) => each.typ === typ && Number(each.altID) === row[column]);
    return pair ? [[column, Number(pair.neuID)]] : [];
  });
  return Object.fromEntries(found);
}
