import { converttoSQLiteDatetime } from '../../services/formats/dates';
import {
  AUSGABE,
  type Key,
  KEY_STATUS,
  type KeyHolder,
  type KeyKind,
  type KeySource,
  NOBODY,
} from './keys';

/** What is entered when a key is given out or comes back. */
export interface KeyMove {
  readonly istausgabe: number;
  readonly anzahl: number;
  /** The internal user who gives the key out or takes it back. */
  readonly user: number;
  /** Who gets the key, or brings it back. */
  readonly holder: KeyHolder;
  readonly anmerkung: string;
  readonly datetime: string;
  /** Of an issue: when it is due back. */
  readonly date: string;
  /** Of a return: where it comes from, and in what state it is now. */
  readonly quelle?: KeySource;
  readonly status: number;
  /** Id of whom the source names that was chosen last, which may be gone. */
  readonly named: string;
  /** Signatures of the user and the holder, as data URLs. */
  readonly signatureImage1: string;
  readonly signatureImage2: string;
}

const EMPTY = {
  anzahl: 0,
  holder: NOBODY,
  anmerkung: '',
  date: '',
  status: 0,
  named: NOBODY.id,
  signatureImage1: '',
  signatureImage2: '',
};

type Start = Pick<KeyMove, 'istausgabe' | 'user' | 'datetime'>;

export function newIssue({ max, reserved }: Key, start: Start): KeyMove {
  return { ...EMPTY, ...start, anzahl: Math.min(1, max), holder: reserved };
}

/** The first source of a key is the deposit, from which it seldom comes. */
export function newReturn(kind: KeyKind, sources: readonly KeySource[], start: Start): KeyMove {
  const quelle = sources.at(kind === 'schluessel' ? 1 : 0);
  return changeQuelle({ ...EMPTY, ...start }, quelle);
}

/** Whoever has the key there brings it, unless somebody else was chosen. */
export function changeQuelle(move: KeyMove, quelle: KeySource | undefined): KeyMove {
  const { holder = NOBODY, max = 0 } = quelle ?? {};
  const changed = { ...move, quelle, status: 0, anzahl: Math.min(1, max), named: holder.id };
  if (!hasHolder(changed)) return changeHolder(changed, NOBODY);
  const isOther = move.holder.id && move.holder.id !== move.named;
  return isOther ? changed : changeHolder(changed, holder);
}

/** Where its source is gone, that is chosen again. What else was entered stays, with the signatures. */
export function stillFrom(move: KeyMove, sources: readonly KeySource[]): KeyMove {
  const quelle = sources.find(({ id }) => id === move.quelle?.id);
  return quelle ? { ...move, quelle } : { ...move, quelle, anzahl: 0, status: 0 };
}

/** Nobody's signature goes up under the name of somebody else. */
export function changeUser(move: KeyMove, user: number): KeyMove {
  return user === move.user ? move : { ...move, user, signatureImage1: '' };
}

export function changeHolder(move: KeyMove, holder: KeyHolder): KeyMove {
  return holder.id === move.holder.id ? move : { ...move, holder, signatureImage2: '' };
}

/** What lies in the deposit is brought by nobody. */
export function hasHolder({ istausgabe, quelle }: KeyMove): boolean {
  return istausgabe === AUSGABE || (!!quelle && quelle.status !== KEY_STATUS.deposited);
}

/** The states in which a key can come back from there. */
export function newStates({ status }: KeySource): readonly number[] {
  const { deposited, issued, defective, lost, destroyed, blocked } = KEY_STATUS;
  if (status === deposited) return [defective, lost, destroyed, blocked];
  if (status === issued) return [deposited, defective, lost, destroyed, blocked];
  return [deposited];
}

/** Keys of the names of what has to be entered first. */
export function lacking(move: KeyMove): string[] {
  const { istausgabe, anzahl, user, holder, quelle, status } = move;
  const lacks =
    istausgabe === AUSGABE
      ? { count: !anzahl, usergiveoutfrom: !user, usergiveoutto: !holder.id }
      : {
          returnfrom: !quelle,
          count: !!quelle && !anzahl,
          userreturnto: !user,
          userreturnfrom: hasHolder(move) && !holder.id,
          newstatus: !!quelle && !status,
        };
  return Object.entries(lacks).flatMap(([name, is]) => (is ? `SCHLUESSEL.${name}` : []));
}

/** What the server is told, in the order of its form. */
export function moveForm({ id, kind }: Key, move: KeyMove): object {
  const schluesseln = kind === 'schluessel' ? id : 0;
  const bund = kind === 'bund' ? id : 0;
  const signatures = { us1: move.signatureImage1, us2: move.signatureImage2 };
  const datetime = converttoSQLiteDatetime(move.datetime);
  if (move.istausgabe === AUSGABE)
    return {
      form_data: {
        schluesseln,
        bund,
        ausgabe_id: id,
        ausgabe_anzahl: move.anzahl,
        ausgabe_terminausgabe: datetime,
        ausgabe_terminrueckgabe: move.date && converttoSQLiteDatetime(move.date),
        ausgabe_von: move.user,
        ausgabe_an: move.holder.id,
        ausgabe_anmerkung: move.anmerkung,
        ...signatures,
      },
      form_data2: { schluesseln_val: schluesseln, bund_val: bund },
    };
  return {
    form_data: {
      schluesseln,
      bund,
      rueckgabe_id: id,
      rueckgabe_anzahl: move.anzahl,
      rueckgabe_terminrueckgabe: datetime,
      rueckgabe_neuerstatus: move.status,
      rueckgabe_von: move.holder.id,
      rueckgabe_an: move.user,
      rueckgabe_anmerkung: move.anmerkung,
      rueckgabe_quelle: move.quelle?.id ?? '',
      ...signatures,
    },
    form_data2: { rueckgabe_schluesseln_val: schluesseln, rueckgabe_bund_val: bund },
  };
}
