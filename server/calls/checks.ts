import { type TableName, columnsOf } from '../../src/app/services/db/schema.ts';
import type { Store } from '../store.ts';
import { asText, list, rowsOf } from './lists.ts';

/** What only devices keep in these tables. */
const OF_THE_DEVICE = ['online_id', 'bildernamen', 'bilder', 'totf', 'ctaf', 'totu', 'appmn_id'];

/** All columns but those, and those that go out under another name. */
export const all = (
  table: TableName,
  named: Readonly<Record<string, string>> = {},
  without = [''],
) =>
  list(
    table,
    columnsOf(table).filter(
      (column) => !(OF_THE_DEVICE.includes(column) || column in named || without.includes(column)),
    ) as never[],
    named,
  );

/** What nobody has answered comes as null. */
export const UNANSWERED = {
  punkte: "iif(punkte < 0 AND jein = '', NULL, punkte)",
  jein: "iif(punkte < 0 AND jein = '', NULL, jein)",
};

const CHECKS = all('vrk_raumbuch_quickcheck', {
  online_id: 'id',
  ...asText('special', 'maxanzahl', 'akt_id', 'objekt_id'),
});
const DETAILS = all(
  'vrk_raumbuch_quickcheck_detail',
  asText('quickcheck_id', 'raum_id', 'anlage_id'),
  ['mn'],
);
const ANSWERS = all('vrk_raumbuch_questions', { ...asText('quest_id', 'hide'), ...UNANSWERED }, [
  'sto',
  'stohgl',
]);
const MEASURES = all(
  'vrk_massnahmen',
  // nobody is an empty text here
  Object.fromEntries(
    ['beauftragter2', 'beauftragter3', 'beauftragter4'].map((column) => [
      column,
      `iif(${column}, ${column}, '')`,
    ]),
  ),
);
const VALUES = list('vrk_spezifikation_value_mn', ['spez_id', 'value'], asText('target_id'));

export const measuresOf = (store: Store, origins: readonly string[], checks: readonly number[]) => {
  const mn = rowsOf(store, MEASURES, `mn_art IN ('${origins.join("','")}') AND aid`, checks);
  const ids = mn.map((row) => Number(row['id']));
  return { mn, mnspez: rowsOf(store, VALUES, 'target_id', ids) };
};

/** A list that would be empty is left out of the reply. */
export const withoutEmpty = (lists: Readonly<Record<string, readonly unknown[]>>) =>
  Object.fromEntries(Object.entries(lists).filter(([, rows]) => rows.length));

/** Quick checks with all that belongs to them. */
export const quickChecksOf = (store: Store, ids: readonly number[]) =>
  withoutEmpty({
    qc: rowsOf(store, CHECKS, 'id', ids),
    detail: rowsOf(store, DETAILS, 'quickcheck_id', ids),
    fragen: rowsOf(store, ANSWERS, 'quickcheck_id', ids),
    ...measuresOf(store, ['QuickCheck'], ids),
  });
