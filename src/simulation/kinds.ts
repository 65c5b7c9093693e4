import { FIELDS } from '../../server/portfolio/fields';
import { ELEMENTS, type ModuleKind, SENT } from '../app/services/elements/kinds';

interface Kind {
  readonly table: string;
  readonly key: string;
  /** The column that says which record of the book it is. */
  readonly name: string;
  readonly lock?: string;
  /** Further columns that users fill. */
  readonly columns: readonly string[];
  /** The user-defined field that is entered, and the table of its values. */
  readonly field?: number;
  readonly values?: string;
  /** Selects the remarks on its answers. */
  readonly answers?: readonly string[];
}

const element = (kind: keyof typeof ELEMENTS, columns: string, field?: string) => ({
  ...ELEMENTS[kind],
  columns: columns.split(' ').filter(Boolean),
  field: FIELDS.find(({ name }) => name === field)?.id,
});

const check = (kind: 'quickcheck' | 'servicecheck' | 'zustandsbewertung', answers: object) => ({
  ...SENT[kind],
  columns: [],
  answers: Object.entries(answers).map(
    ([table, column]) => `SELECT bemerkung FROM ${table} WHERE ${column} = T.${SENT[kind].key}`,
  ),
});

/** Where the texts of a record stand, here and on the server. */
export const KINDS = {
  stoerungen: element('stoerungen', 'st_anmerkung status datum'),
  mangel: element('mangel', 'anmerkung status datum', 'Vertragsnummer'),
  ticket: element('ticket', 'status frist', 'Ansprechzeit'),
  massnahmen: element('massnahmen', 'kosten ultimatum', 'Vergabeart'),
  equipment: element('equipment', 'anmerkung', 'Inventarnummer'),
  energie: element('energie', 'e_datensammler', 'Versorger'),
  objekte: element('objekte', 'name'),
  gebaeude: element('gebaeude', ''),
  raeume: element('raeume', 'flaeche', 'Hinweise für die Reinigung'),
  anlagen: element('anlagen', 'hersteller bemerkung jkosten baujahr', 'Seriennummer'),
  teile: element('teile', 'hersteller spez1 spez2 baujahr', 'Seriennummer'),
  quickcheck: check('quickcheck', {
    vrk_raumbuch_questions: 'quickcheck_id',
    vrk_raumbuch_quickcheck_detail: 'quickcheck_id',
  }),
  servicecheck: check('servicecheck', {
    vrk_audit_questions: 'auditid',
    vrk_audit_questions_dup: 'aid',
    vrk_reinigung_questions: 'aid',
    vrk_betrieb_questions: 'aid',
  }),
  zustandsbewertung: check('zustandsbewertung', { vrk_zustandsbewertung_questions: 'zb_id' }),
  akt: {
    table: 'vrk_aktivitaeten',
    key: 'akt_id',
    name: 'akt_name',
    lock: 'akt',
    columns: [],
    answers: [
      `SELECT txq_bemerkung AS bemerkung FROM vrk_tx_questions
        WHERE tx_id IN (SELECT tx_id FROM vrk_tx WHERE vrk_tx.akt_id = T.akt_id)`,
    ],
  },
} satisfies Record<string, Kind> & Record<ModuleKind, Kind>;

export type KindName = keyof typeof KINDS;
export const kindOf = (kind: string): Kind => KINDS[kind as KindName];

/** What stands for the user-defined field among the columns. */
export const FIELD = 'field';

const NUMBERS = ['status', 'kosten', 'jkosten', 'flaeche', 'baujahr'];
/** No form lets go of them. */
export const DAYS = ['datum', 'frist', 'ultimatum'];
/** No other numbers and days are so high. */
const [NUMBER, DAY] = [900_000, '2100-01-01'];

/** What stands in the column for a text of the book: a number or a day says only which entry it is. */
export function valueFor(column: string, text: string): string {
  const entry = Number(text.split('x')[1]);
  if (NUMBERS.includes(column)) return text ? `${NUMBER + entry}` : '0';
  if (!DAYS.includes(column)) return text;
  return new Date(Date.parse(DAY) + entry * 86_400_000).toISOString().slice(0, 10);
}

/** The text again. */
function textIn(column: string, name: string): string {
  const entry = DAYS.includes(column)
    ? `julianday(substr(T.${column}, 1, 10)) - julianday('${DAY}')`
    : `T.${column} - ${NUMBER}`;
  return [...NUMBERS, ...DAYS].includes(column)
    ? `iif(${entry} > 0, substr(T.${name}, 1, instr(T.${name}, 'x')) || CAST(${entry} AS INTEGER), '')`
    : `T.${column}`;
}

/** What stands for the place among the columns. */
export const PLACE = 'place';
const recordIn = (name: string) => `substr(${name}, 1, instr(${name}, 'x') - 1)`;

/** Names a place by its record in the book, or by the server's id. */
function placeWith(id: string, kind: 'raeume' | 'anlagen'): string {
  const { table, name } = kindOf(kind);
  return `(SELECT iif(P.${name} GLOB 'r[0-9]*x*', ${recordIn(`P.${name}`)}, P.id)
    FROM ${table} P WHERE P.id = T.${id})`;
}

const ROOM = placeWith('raum_id', 'raeume');
const PLANT = placeWith('anlage_id', 'anlagen');
/** What each lies in. */
const LYING: Readonly<Record<string, string>> = {
  stoerungen: `coalesce(${PLANT}, ${ROOM})`,
  mangel: `coalesce(${PLANT}, ${ROOM})`,
  energie: `coalesce(${PLANT}, ${ROOM})`,
  ticket: `CASE T.typ WHEN 'anlage' THEN ${placeWith('target', 'anlagen')}
    WHEN 'raum' THEN ${placeWith('target', 'raeume')} END`,
  equipment: ROOM,
  raeume: placeWith('geschoss', 'raeume'),
  anlagen: ROOM,
  teile: PLANT,
};

/** The place as a text of the book: "r12inr34", or "r12in56". */
const placeIn = (kind: string) =>
  `${recordIn(`T.${kindOf(kind).name}`)} || 'in' || ${LYING[kind] ?? 'NULL'}`;

/** What a form offers: its name comes first. */
export function columnsOf(kind: string): readonly string[] {
  const { name, columns, field } = kindOf(kind);
  return [name, ...columns, ...(field ? [FIELD] : [])];
}

/** Selects what stands in a column of a record. */
export function valueOf(kind: string, column: string): string {
  const { table, key, name, values, field } = kindOf(kind);
  if (column === PLACE) return `SELECT ${placeIn(kind)} AS value FROM ${table} T WHERE ${key} = ?`;
  return column === FIELD
    ? `SELECT value FROM ${values} WHERE target_id = ? AND spez_id = ${field} ORDER BY id DESC`
    : `SELECT ${textIn(column, name)} AS value FROM ${table} T WHERE ${key} = ?`;
}

/** Selects records with all their texts in one. */
export function copies(kind: string, where = 'true'): string {
  const { table, key, name, columns, values, field, answers = [] } = kindOf(kind);
  const remarks = answers.map((select) => `(SELECT group_concat(bemerkung, ' ') FROM (${select}))`);
  if (field)
    remarks.push(`(SELECT group_concat(value, ' ') FROM ${values}
      WHERE target_id = T.${key} AND spez_id = ${field})`);
  // readings have remarks too
  if (kind === 'energie') remarks.push('verbrauch');
  const texts = [name, ...columns].map((column) => textIn(column, name));
  return `SELECT T.${key} AS id, T.online_id, T.${name} AS name,
      concat_ws(' ', ${[...texts, ...remarks, placeIn(kind)].join()}) AS texts
    FROM ${table} T WHERE T.${name} GLOB '*r[0-9]*x[0-9]*' AND ${where} ORDER BY 1`;
}
