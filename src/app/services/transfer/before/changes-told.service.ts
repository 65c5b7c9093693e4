import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DbService } from '../../db/db.service';
import { qb } from '../../db/statements';
import { PLACE_KINDS, type PlaceKind, PLACES, type SentKind } from '../../elements/kinds';
import { PATH_TO } from '../../elements/path';
import { showNumber } from '../../formats/numbers';
import { escapeText } from '../../formats/text';
import { LanguageService } from '../../language/language.service';
import { FIELD_NAMES, type FieldName } from '../../records/field-names';
import { placedName } from '../upload/record-names';
import type { Difference, Unguarded } from './changed-elsewhere';
import { UploadQuestion } from './upload-question.service';

/** As much as somebody reads in an alert. One that is about a single field has room for more of its letters. */
const MOST = { records: 8, fields: 5, letters: 40, lettersOfOne: 300 };
/** So many letters at most, and no half word that can be avoided. */
const startOf = (letters: number) =>
  new RegExp(`^(?:.{${letters - 15},${letters}}(?!\\S)|.{0,${letters}})`, 'su');
/** The word at the end, as far as it leaves room for what comes after it. */
const WORD = /\S{0,20}$/u;

/** An answer names its place from the building down; the last one that is there says where it was given. */
const WHERE = ['gebaeude', 'raeume', 'anlagen'] as const;

/** Kinds of user-defined fields that hold an id or a code. */
const CHOICES = ['user', 'janein', 'checkbox'];

interface Told extends Pick<FieldName, 'place' | 'decimal'> {
  readonly name: string;
  readonly choice?: boolean;
}

const FIELDS: { readonly [kind in SentKind]?: Readonly<Record<string, FieldName | null>> } =
  FIELD_NAMES;

/** Puts into words what others have changed on the server, for the question before it is replaced. */
@Injectable({ providedIn: 'root' })
export class ChangesTold {
  readonly #db = inject(DbService);
  readonly #language = inject(LanguageService);
  readonly #question = inject(UploadQuestion);
  readonly #translate = inject(TranslateService);

  /** With markup. What surely was changed comes first, then what nobody can tell of. */
  async text(records: readonly Unguarded[]): Promise<string> {
    const names = await this.#names(records);
    const changed = records.filter(({ differences }) => differences);
    const isOne = records.length === 1 && changed.at(0)?.differences?.length === 1;
    const letters = isOne ? MOST.lettersOfOne : MOST.letters;
    const told: string[] = [];
    for (const each of changed.slice(0, MOST.records))
      told.push(`${names.get(each)}: ${await this.#fields(each, letters)}`);
    if (changed.length > told.length) told.push(`… (+${changed.length - told.length})`);
    const unknown = records.filter(({ differences }) => !differences);
    return [
      told.length && this.#question.text('changed', { names: lines(told) }),
      unknown.length &&
        this.#question.about(
          'unguarded',
          unknown.map((each) => names.get(each)!),
        ),
    ]
      .filter(Boolean)
      .join('<br><br>');
  }

  async #names(records: readonly Unguarded[]): Promise<ReadonlyMap<Unguarded, string>> {
    const paths = new Map<string, string>();
    for (const kind of PLACE_KINDS) {
      const ids = records.filter((each) => each.kind === kind).map(({ id }) => id);
      if (!ids.length) continue;
      const { rows } = await this.#db.query<{ id: number; path: string }>({
        sql: `SELECT id, ${PATH_TO[kind]} AS path FROM ${PLACES[kind].table}
          WHERE id IN (SELECT value FROM json_each(?))`,
        parameters: [JSON.stringify(ids)],
      });
      for (const { id, path } of rows) paths.set(`${kind} ${id}`, path);
    }
    return new Map(
      records.map((record) => {
        const { kind, id, bezeichnung2 } = record as Unguarded & { bezeichnung2?: string };
        const path = paths.get(`${kind} ${id}`) ?? bezeichnung2;
        return [record, placedName(this.#translate, kind, record, path)];
      }),
    );
  }

  /** "Raumname (hier Heizungsraum, dort Pumpenraum), Kategorie" */
  async #fields({ kind, differences = [] }: Unguarded, letters: number): Promise<string> {
    const names = new Set<string>();
    for (const each of differences) names.add(await this.#field(kind, each, letters));
    const all = [...names];
    const some = all.slice(0, MOST.fields).join(', ');
    return all.length > MOST.fields ? `${some} …` : some;
  }

  async #field(
    kind: SentKind,
    { field, here, there }: Difference,
    letters: number,
  ): Promise<string> {
    const [column, ...where] = field.split(' ');
    if (where.length > 1) return this.#whereOf(where.map(Number));
    const { name, ...how } = where.length
      ? await this.#userDefined(Number(where[0]))
      : this.#ofForm(FIELDS[kind]![column]!);
    const texts = [await this.#value(here, how), await this.#value(there, how)];
    // two rooms can have the same name
    if (!texts[0] || !texts[1] || texts[0] === texts[1]) return name;
    const [own, other] = excerpts([texts[0], texts[1]], letters);
    return `${name} (${this.#question.text('hereandthere', { here: own, there: other })})`;
  }

  #ofForm({ label, suffix = '', ...how }: FieldName): Told {
    return { ...how, name: `${this.#translate.instant(label)}${suffix}` };
  }

  /** The room, say, that has newer answers. */
  async #whereOf(place: readonly number[]): Promise<string> {
    const level = place.findLastIndex((id, i) => i < WHERE.length && id > 0);
    if (level < 0) return this.#question.text('otherfields');
    const kind = WHERE[level];
    const name = (await this.#nameOf(kind, place[level])) ?? '';
    return `${this.#translate.instant(PLACES[kind].label)} ${name}`.trim();
  }

  async #nameOf(kind: PlaceKind, id: number): Promise<string | undefined> {
    const { table, name } = PLACES[kind];
    const { rows } = await this.#db.query<{ name: string }>({
      sql: `SELECT ${name} AS name FROM ${table} WHERE id = ?`,
      parameters: [id],
    });
    return rows.at(0)?.name;
  }

  async #userDefined(id: number): Promise<Told> {
    const fields = qb
      .selectFrom('vrk_spezifikationen')
      .select(['name', 'typ'])
      .where('id', '=', id);
    const [field] = (await this.#db.query(fields)).rows;
    if (!field) return { name: this.#question.text('otherfields'), choice: true };
    return { name: field.name, choice: CHOICES.includes(field.typ) };
  }

  /** Nothing where it says nothing to users. */
  async #value(
    text: string,
    { choice, place, decimal }: Omit<Told, 'name'>,
  ): Promise<string | undefined> {
    if (choice && !place) return undefined;
    if (!text) return this.#question.text('blank');
    if (place) return this.#nameOf(place, Number(text));
    if (decimal) return showNumber(text, this.#language.selected());
    const [, year, month, day, time = ''] = /^(\d{4})-(\d\d)-(\d\d)( .*)?$/.exec(text) ?? [];
    return year ? `${day}.${month}.${year}${time}` : text;
  }
}

/** Long ones from where they differ: what both begin with says nothing. */
function excerpts(texts: readonly [string, string], letters: number): string[] {
  const [a, b] = texts;
  const least = Math.min(a.length, b.length) - 1;
  let same = 0;
  if (Math.max(a.length, b.length) > MOST.letters)
    while (same < least && a[same] === b[same]) same++;
  const from = same - WORD.exec(a.slice(0, same))![0].length;
  return texts.map((text) => {
    const rest = text.slice(from);
    const [shown] = startOf(letters).exec(rest)!;
    return `${from ? '…' : ''}${shown}${shown.length < rest.length ? '…' : ''}`;
  });
}

/** One stands in the sentence, several below it. */
function lines(texts: readonly string[]): string {
  const all = texts.map(escapeText);
  return all.length > 1 ? `<br>${all.map((text) => `– ${text}`).join('<br>')}` : all[0];
}
