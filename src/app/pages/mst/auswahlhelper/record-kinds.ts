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
