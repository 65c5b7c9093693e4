import type { SqlValue } from '../../../platform/sqlite/statement';
import { isMadeUp, ownCode } from '../../codes/stored-codes';
import type { Db } from '../../db/db.service';
import { whenMissing } from '../../db/reply-list';
import { type BatchElement, insertMany, qb } from '../../db/statements';
import { ELEMENTS, PLACES } from '../../elements/kinds';
import { noted } from '../../elements/notes';
import { valuesOf } from '../../elements/spez';
import { setBezeichnung as setPath } from '../../equipment/equipment';
import { setBezeichnung as setPaths } from '../../meters/designation';
import { type Entered, enteredHere, inOneForm, isOwnField } from '../../records/entered-values';
import { FIELD_NAMES, type FieldName } from '../../records/field-names';
import { noteBrought, surelyKnownOf } from '../../records/server-notes';
import type { Changed, Difference, Unguarded } from './changed-elsewhere';

type Kind = keyof typeof FIELD_NAMES;
const KINDS = Object.keys(FIELD_NAMES) as Kind[];

/** Nothing else in a place hangs on these. */
const ALONE = ['standardbezeichnung', 'ks', 'printed'];

interface User {
  readonly id: number;
  /** He has chosen a printer for labels. */
  readonly prints: boolean;
}

/**
 * Brings the fields that only others have changed: to a question about them there would be no good answer.
 * Completes with what is left to ask about.
 */
export async function bringUntouched(
  tx: Db,
  open: readonly Unguarded[],
  user: User,
): Promise<readonly Unguarded[]> {
  const forms = await tx.query(qb.selectFrom('lokal_unfinished').select(['kind', 'record_id']));
  const isTyped = ({ kind, id }: Unguarded) =>
    forms.rows.some((form) => form.kind === kind && form.record_id === id);
  const brought = new Map<Unguarded, readonly Difference[]>();
  for (const kind of KINDS) {
    const records = open.filter(
      (each): each is Changed => each.kind === kind && !!each.differences && !isTyped(each),
    );
    if (!records.length) continue;
    const ids = records.map(({ id }) => id);
    const [known, here] = [await surelyKnownOf(tx, kind, ids), await enteredHere(tx, kind, ids)];
    const labelled = await noted(tx, 'labelled', kind);
    const before = new Map<number, Entered>();
    const changes: BatchElement[] = [];
    for (const record of records) {
      const { id, differences, sent } = record;
      const states = known.get(id) ?? [];
      const hasCode = labelled.has(id) || hasOwnCode(kind, states, here(id), user);
      const fields = untouched(kind, differences, states, here(id), hasCode);
      if (!fields.length) continue;
      brought.set(record, fields);
      before.set(id, here(id));
      changes.push(
        ...fields.flatMap(({ field }) => setField(kind, id, field, sent[field] ?? null)),
      );
    }
    if (!changes.length) continue;
    await tx.querybatch([...changes, ...setNames(kind, [...before.keys()])]);
    await noteBrought(tx, kind, [...before.keys()], before);
  }
  return open.flatMap((each) => {
    const fields = brought.get(each);
    if (!fields) return each;
    const differences = each.differences!.filter((difference) => !fields.includes(difference));
    return differences.length ? { ...each, differences } : [];
  });
}

/** Those of the differences that were made there alone, unless the record has to be seen as a whole. */
function untouched(
  kind: Kind,
  differences: readonly Difference[],
  known: readonly Entered[],
  here: Entered,
  hasCode: boolean,
): readonly Difference[] {
  if (!known.length) return [];
  const isWhole = differences.some((each) => concernsAll(kind, each));
  return differences.filter(({ field, there }) => {
    if (field === 'barcode' && there && !hasCode) return true;
    const own = here[field] ?? '';
    return !isWhole && known.every((state) => isSame(kind, field, state[field] ?? '', own));
  });
}

/**
 * The form of a place without a code makes one up, which is none before a label has it. Equipment and meters get
 * another one by a scan alone.
 */
function hasOwnCode(
  kind: Kind,
  known: readonly Entered[],
  { barcode = '', printed }: Entered,
  user: User,
): boolean {
  // nothing tells whether the label of a room was printed
  const hasLabel = kind === 'raeume' ? user.prints : !!printed;
  // it may have gone up without an answer
  const before = known.map((state) => ownCode({ barcode: state['barcode'] ?? '' }));
  const isNew = before.every((code) => !code || code === barcode);
  return !(kind in PLACES) || hasLabel || !isNew || !isMadeUp(barcode, user.id);
}

/** Forms write days and numbers in their own way, but user-defined fields only where somebody has entered one. */
function isSame(kind: Kind, field: string, before: string, now: string): boolean {
  const inForm = (text: string) => inOneForm(kind, { [field]: text })[field];
  // in one form a "0" that was entered into a text is nothing
  const isEntered = !isOwnField(field) || [before, now].includes('0');
  return before === now || (!isEntered && inForm(before) === inForm(now));
}

function concernsAll(kind: Kind, { field, there }: Difference): boolean {
  // the answer may only lack it
  if (!isOwnField(field)) return !there;
  // the notifier has an id beside his name, which isn't compared
  if (field === 'st_melder2') return true;
  const names: Readonly<Record<string, FieldName | null>> = FIELD_NAMES[kind];
  return !!names[field]?.choice && !ALONE.includes(field);
}

/** Stores a field as a download does. */
function setField(kind: Kind, id: number, field: string, sent: SqlValue): BatchElement[] {
  const { table } = ELEMENTS[kind];
  if (isOwnField(field)) {
    const { nullable, missing = null } = whenMissing(table, field);
    const isBlank = sent === '' ? typeof missing === 'number' : sent === null && !nullable;
    const rows = qb.updateTable(table as 'vrk_anlagen');
    return [rows.set({ [field]: isBlank ? missing : sent }).where('id', '=', id)];
  }
  const spez_id = Number(field.split(' ')[1]);
  const values = valuesOf(kind);
  return [
    qb.deleteFrom(values).where('target_id', '=', id).where('spez_id', '=', spez_id),
    insertMany(values, [{ target_id: id, spez_id, value: `${sent}` }]),
  ];
}

/** Lists show these by names that are put together from their fields. */
function setNames(kind: Kind, ids: readonly number[]): BatchElement[] {
  if (kind === 'energie') return [setPaths('id', ids)];
  return kind === 'equipment' ? ids.map((id) => setPath('id', id)) : [];
}
