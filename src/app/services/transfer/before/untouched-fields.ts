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

/** Choices in places that nothing else hangs on. */
const ALONE = ['standardbezeichnung', 'ks', 'printed'];

/** Where equipment is. */
const PLACE = ['objekt_id', 'gebaeude_id', 'raum_id'];
/** The server alone can tell the rest: the device may not know the room. */
const OF_PLACE = ['geschoss', 'objektlos'];

/**
 * In equipment and meters nothing hangs on a choice, but these come as a whole or not at all: an energy source is
 * one of its medium.
 */
const TOGETHER: { readonly [kind in Kind]?: readonly (readonly string[])[] } = {
  equipment: [PLACE],
  energie: [
    ['objekt_id', 'geb_id', 'raum_id', 'anlage_id'],
    ['tech_id', 'tech_id2'],
  ],
};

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
      const names = fields.map(({ field }) => field);
      if (kind === 'equipment' && names.some((name) => PLACE.includes(name)))
        names.push(...OF_PLACE);
      changes.push(...names.flatMap((name) => setField(kind, id, name, sent[name] ?? null)));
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
  const isUntouched = (field: string) =>
    known.every((state) => isSame(kind, field, state[field] ?? '', here[field] ?? ''));
  return differences.filter(({ field, there }) => {
    if (field === 'barcode' && there && !hasCode) return true;
    const together = TOGETHER[kind]?.find((fields) => fields.includes(field)) ?? [field];
    return !isWhole && together.every(isUntouched);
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
  return !!names[field]?.choice && !ALONE.includes(field) && !TOGETHER[kind];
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
