import type { Choice, SelectGroup } from '../../services/lists/search';

/** What is done with keys. Before that is chosen it is 0. */
export const AUSGABE = 1;
export const RUECKGABE = 2;

export type KeyKind = 'schluessel' | 'bund';

/** Where the pieces of a key can be. */
export const KEY_STATUS = {
  deposited: 1,
  issued: 2,
  defective: 3,
  lost: 4,
  destroyed: 5,
  blocked: 7,
} as const;

/**
 * Whoever can have a key. The id is that of an internal user after "i_" or of somebody from outside
 * after "x_"; it is empty for nobody.
 */
export interface KeyHolder {
  readonly id: string;
  readonly name: string;
}

export const NOBODY: KeyHolder = { id: '', name: '' };

/** A key or a bundle. */
export interface Key {
  readonly id: number;
  readonly kind: KeyKind;
  readonly bezeichnung: string;
  readonly status: string;
  readonly stueckzahl: number;
  /** How many can be given out. */
  readonly max: number;
  readonly reserved: KeyHolder;
}

/** From where pieces of a key can come back. */
export interface KeySource {
  readonly id: string;
  readonly name: string;
  readonly status: number;
  readonly max: number;
  readonly holder: KeyHolder;
}

export interface People {
  /** By their numbers. */
  readonly users: readonly Choice[];
  readonly outsiders: readonly KeyHolder[];
}

export interface KeyLists extends People {
  readonly objekte: readonly Choice[];
  readonly statusliste: readonly Choice[];
}

type Id = number | string;

export interface KeyReply {
  readonly id: Id;
  readonly bezeichnung: string;
  readonly info: Readonly<
    Partial<Record<'status' | 'stueckzahl' | 'max' | 'aus_userto' | 'aus_usertoname', string>>
  >;
}

export interface SourceReply {
  readonly id: string;
  readonly name: string;
  readonly uid?: string | null;
  readonly uidname?: string | null;
}

type NamedReply = readonly { readonly id: Id; readonly name: string }[];

export interface PeopleReply {
  readonly arUser: NamedReply;
  readonly arUserExtern?: NamedReply | null;
}

export function keyIn({ id, bezeichnung, info }: KeyReply, kind: KeyKind): Key {
  return {
    id: Number(id),
    kind,
    bezeichnung,
    status: info.status ?? '',
    stueckzahl: Number(info.stueckzahl) || 0,
    max: Number(info.max) || 0,
    reserved: { id: info.aus_userto ?? '', name: info.aus_usertoname ?? '' },
  };
}

/** The id of a source says in what state its pieces are, and how many. */
export function sourceIn({ id, name, uid, uidname }: SourceReply): KeySource {
  const [, status, max] = id.split('_').map(Number);
  return { id, name, status, max: max || 0, holder: { id: uid ?? '', name: uidname ?? '' } };
}

/** The server sends some of the ids as texts. */
export const choicesIn = (list: NamedReply): Choice[] =>
  list.map(({ id, name }) => ({ id: Number(id), name }));

export const peopleIn = ({ arUser, arUserExtern }: PeopleReply): People => ({
  users: choicesIn(arUser),
  outsiders: (arUserExtern ?? []).map(({ id, name }) => ({ id: `x_${id}`, name })),
});

/** Everybody who can have a key, under the two given titles. */
export function holderGroups(
  { users, outsiders }: People,
  titles: readonly string[],
): SelectGroup[] {
  const inside = users.map(({ id, name }) => ({ id: `i_${id}`, name }));
  return [inside, outsiders].map((holders, i) => ({
    id: i + 1,
    text: titles[i],
    beschsuche: [titles[i], ...holders.map(({ name }) => name)].join(' '),
    besch: holders.map(({ id, name }) => ({ id, text: name, beschsuche: name })),
  }));
}

/** What a code on a key or a bundle begins with. */
export function kindOfCode(code: string): KeyKind | undefined {
  return ({ S: 'schluessel', B: 'bund' } as const)[code[0]];
}
