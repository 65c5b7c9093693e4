import type { Marks } from '../../services/codes/stored-codes';
import type { ColumnName } from '../../services/db/schema';
import type { SqlValue } from '../../services/db/statements';
import { PLACES } from '../../services/elements/kinds';
import type { Unclear } from '../../services/formats/numbers';
import type { AutocompleteKind } from '../../services/lists/autocomplete';
import type { PlaceLevel } from '../../services/places/place';

/** A row of the kind's table as its form works on it; `id` is 0 until it is saved. */
export interface FormRecord {
  readonly id: number;
  readonly online_id: number;
  readonly barcode: string | null;
  readonly tech_id: number | null;
  /** Only of kinds with `regis`. */
  readonly regisfacid: string | null;
  readonly bilder: number;
  readonly [column: string]: SqlValue | Unclear;
}

/** A field below place and category. */
export interface Field<Column extends string = string> {
  readonly column: Column;
  /** Key of its name, and what stands after the name. */
  readonly label: string;
  readonly suffix?: string;
  /**
   * `long` has several lines, `choice` one of the `choices` of the form, `read` is only shown, and
   * only for a record that the server knows.
   */
  readonly input: 'text' | 'long' | 'whole' | 'decimal' | 'choice' | 'read';
  /** Offers what other records hold. */
  readonly suggest?: AutocompleteKind;
  /** Stays as it is once the server knows the record, where the module `settles` them. */
  readonly fixed?: true;
  /**
   * A choice that belongs to the category, and goes with it. Accounts that don't use it have no
   * `choices` for it.
   */
  readonly ofCategory?: true;
  /** Keys of the choices' title, if it isn't the name, and of what stands for none of them. */
  readonly title?: string;
  readonly none?: string;
  /** Numbers outside are pointed out, but stored as they are. */
  readonly range?: () => readonly [from: number, to: number];
  /** What a number field stores when nothing above 0 is entered; 0 if not given. */
  readonly least?: number;
}

type RecordElement = 'anlagen' | 'teile' | 'raeume';

/** How a module treats its records, of whatever kind. */
export interface Manner {
  /** Of the title bar. */
  readonly farbe: 'bs' | 'da';
  /** Which records wait for an upload of their own once they are changed. */
  readonly marks: Marks;
  /**
   * True: once the server knows a record its place, category and name stay, and only from then on it
   * has its `links`. False: all stays open, and the links are there from the first save on.
   */
  readonly settles: boolean;
  readonly links: readonly ('faults' | 'defects')[];
  /** Floors and rooms that are missing are made on the way, by the first choice of their lists. */
  readonly makesPlaces: boolean;
}

/** The registers change single records of the server, and send them back one by one. */
export const REGISTER: Manner = {
  farbe: 'bs',
  marks: true,
  settles: true,
  links: ['faults', 'defects'],
  makesPlaces: false,
};

/** What a module says about one kind of its records. */
interface Description<Column extends string = string> extends Manner {
  /** What its code has to hold in some accounts, by their `sco`; they give copies no code. */
  readonly codeHolds?: Readonly<Record<string, string>>;
  /** The server's call for the activities at a code, which are shown below it. */
  readonly activities?: 'checkAnlagenAkt' | 'checkRaeumeAkt';
  /** A name taken from another record brings that one's category. */
  readonly nameBringsCategory: boolean;
  /** The column with the record that it belongs to. */
  readonly owner?: Column;

  /** The columns that hold where it is, and how the pickers behave. */
  readonly place: Partial<Record<PlaceLevel, Column>>;
  readonly placeRequired: readonly PlaceLevel[];
  /** The levels that are known from where the form was opened: they are only shown. */
  readonly placeGiven?: readonly PlaceLevel[];
  /** Floors that are out of use are not offered. */
  readonly usedFloors?: boolean;
  /** Key of the text that stands for no floor and no room; "unassigned" if not given. */
  readonly noPlace?: string;

  /** The column of the categories that names its user-defined fields. */
  readonly categoryFields: 'spezanlagen' | 'spez' | 'spezraeume';
  /** It has a REGIS code, where the account uses them. */
  readonly regis: boolean;

  readonly fields: readonly Field<Column>[];
  /** Entries of the key-value store that keep a column of the last saved record for the next one. */
  readonly remembered?: Readonly<Record<string, Column>>;

  /** Keys of its texts. */
  readonly texts: {
    readonly add: string;
    readonly edit: string;
    readonly addButton: string;
    readonly saveButton: string;
    readonly created: string;
    readonly updated: string;
    /** Somebody else works on it. */
    readonly inUse: string;
    /** Kinds with a lock of their own on the server. */
    readonly lockFailed?: string;
  };
}

/** All that tells the form of one kind of records from that of another. */
export interface RecordKind extends Description {
  readonly element: RecordElement;
  readonly table: (typeof PLACES)[RecordElement]['table'];
  /** The column by which users know the record. */
  readonly name: string;
}

/** Checks the description's columns against the table of its element. */
export function recordKind<E extends RecordElement>(
  element: E,
  description: Description<ColumnName<(typeof PLACES)[E]['table']>>,
): RecordKind {
  const { table, name } = PLACES[element];
  return { ...description, element, table, name };
}
