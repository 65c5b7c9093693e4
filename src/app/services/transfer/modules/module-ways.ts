import type { ProviderToken } from '@angular/core';

import type { Row } from '../../db/schema';
import type { ELEMENTS, ModuleKind, RecordPictures } from '../../elements/kinds';
import { MetersBeforeUpload } from '../../meters/meters-before-upload.service';
import { defectPictures, faultPictures } from '../../pictures/record-pictures';
import { FAULT, TICKET } from '../../records/defects';
import { EQUIPMENT } from '../../records/equipment';
import { defectEntry } from './defect-records';
import { measureEntry } from './measure-records';
import { checkFaultEntry, meterEntry, type ParentPair } from './module-records';

type RowOf<K extends ModuleKind> = Row<(typeof ELEMENTS)[K]['table']>;

export type ModuleRow = RowOf<ModuleKind> & {
  /** Measures come without pictures. */
  readonly bilderliste?: string | null;
};

/** How the records of a kind go up. */
export interface ModuleWay<R = ModuleRow> {
  /** The server's call, and what its request calls the records. */
  readonly func: string;
  readonly list: string;
  /** `parents` is what the server replied to the upload of the evaluations that they go up with. */
  entry(row: R, parents?: readonly ParentPair[]): object;
  /** The folder kind of the pictures that came with a record from the server. */
  copies?(row: R): RecordPictures;
  /** What the progress overlay says. */
  readonly text?: string;
  /** Those of an evaluation that the server doesn't know go up with it. */
  readonly later?: true;
  /** Settles what the request could harm, and yields what may go up. The results say why others stay. */
  readonly settle?: ProviderToken<Pick<MetersBeforeUpload, 'settle'>>;
}

export const WAYS: { readonly [K in ModuleKind]: ModuleWay<RowOf<K>> } = {
  stoerungen: {
    func: 'uploadmst',
    list: 'sto',
    entry: (row, parents) => (parents ? checkFaultEntry(row) : FAULT.entry(row)),
    copies: faultPictures,
  },
  mangel: {
    func: 'uploadmst',
    list: 'mgl',
    entry: defectEntry,
    copies: defectPictures,
    text: 'GENERAL.ALERTS.upload.defect',
    later: true,
  },
  ticket: {
    func: 'uploadmst',
    list: 'ticket',
    entry: TICKET.entry,
    copies: () => 'ticketbilder',
  },
  massnahmen: { func: 'uploadmn', list: 'mn', entry: measureEntry, later: true },
  energie: { func: 'uploadEnergie', list: 'eqs', entry: meterEntry, settle: MetersBeforeUpload },
  equipment: { func: 'uploadEq', list: 'eqs', entry: EQUIPMENT.entry },
};
