import type { Row } from '../../db/schema';
import { CHECKS } from '../../evaluation/checks/checks';
import { DEFECT } from '../../records/defects';
import { FIRST_LOCAL_ID } from '../../server/ids';
import type { ParentPair } from './module-records';

/** A new defect names its evaluation by the id that the server has just given it. */
export function defectEntry(row: Row<'vrk_mangel'>, parents: readonly ParentPair[] = []) {
  if (!row.online_id && !parents.length) return { ...DEFECT.entry(row), ...knownEvaluation(row) };
  const none = { zb_id: 0, qs_id: 0, qc_id: 0, akt_id: 0 };
  const column = (['zb_id', 'qs_id', 'akt_id', 'qc_id'] as const).find((name) => row[name] > 0);
  if (row.online_id || !column) return { ...DEFECT.entry(row), ...none };
  const parent = parents.find(
    ({ altID, typ = 'qs' }) =>
      Number(altID) === row[column] && (column !== 'qs_id' || typ === 'qs'),
  );
  return { ...DEFECT.entry(row), ...none, [column]: Number(parent?.neuID ?? 0) };
}

/** On the server, the id of one that was deleted here could only be another one's. */
function knownEvaluation(row: Row<'vrk_mangel'>) {
  const columns = Object.values(CHECKS).map(({ mangel }) => mangel);
  return Object.fromEntries(
    columns.map((column) => [column, row[column] < FIRST_LOCAL_ID ? row[column] : 0]),
  );
}
