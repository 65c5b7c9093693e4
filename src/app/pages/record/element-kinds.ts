import { PLACES } from '../../services/elements/kinds';
import type { MstElement } from '../../services/transfer/modules/check-mst';

export interface ReportedKind {
  readonly typ: MstElement;
  /** Key of its name. */
  readonly label: string;
  /** What its code is looked up among. Kinds without it carry none. */
  readonly coded?: 'raum' | 'anlage' | 'bauteil';
}

/** What something can be reported on, in the order of the choice. */
export const ELEMENT_KINDS: readonly ReportedKind[] = [
  { typ: 'Objekt', label: PLACES.objekte.label },
  { typ: 'Gebaeude', label: PLACES.gebaeude.label },
  { typ: 'Raum', label: PLACES.raeume.label, coded: 'raum' },
  { typ: 'Anlage', label: PLACES.anlagen.label, coded: 'anlage' },
  { typ: 'Bauteil', label: PLACES.teile.label, coded: 'bauteil' },
];

interface RecordKind {
  readonly titel: string;
  /** Objects without this module are not offered. */
  readonly modul: string;
  readonly onComponents: boolean;
  /** The server says what is reported already. */
  readonly checks: boolean;
  /** The account can ask for a category. */
  readonly hasCategory: boolean;
}

/** What is about to be made, by the names that its pages use. */
export const RECORD_KINDS = {
  sto: {
    titel: 'MODALS.auswahlhelper.title1',
    modul: 'anl-stoerung',
    onComponents: true,
    checks: true,
    hasCategory: false,
  },
  mgl: {
    titel: 'MODALS.auswahlhelper.title2',
    modul: 'mangel',
    onComponents: true,
    checks: false,
    hasCategory: true,
  },
  ticket: {
    titel: 'MODALS.auswahlhelper.title3',
    modul: 'ticket',
    onComponents: false,
    checks: true,
    hasCategory: false,
  },
} satisfies Record<string, RecordKind>;
