import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';

import { provideDatabase } from '../../../testing/database';
import { insert } from '../../../testing/rows';
import { provideScanner, type TestScanner } from '../../../testing/scanner';
import { Scanner } from '../../platform/scanner';
import { DbService } from '../../services/db/db.service';
import { openedOf } from '../../services/elements/opened';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ToolsService } from '../../services/state/tools.service';
import { loadActivities } from './akt-items';
import { AktOpening } from './akt-opening.service';
import { lastShown } from './task/shown-element';

const TASK = 'AktListePage/AktMenuEditPage';
const NOT_FOUND = 'GENERAL.ALERTS.barcodenotfound';

interface OpenedPage {
  readonly typ?: string;
  readonly elements?: string;
  readonly code?: string;
  readonly scanned?: boolean;
  /** Where it is to be done. */
  readonly place?: number;
  readonly inHand?: { readonly typ: 'anlage' | 'teil'; readonly rid: number };
}

it.each<[string, OpenedPage, string[], string?]>([
  ['at its installation with the code of that', { code: 'K-1' }, [TASK], 'anlage 7'],
  ['at a component with the code of that', { code: 'P-1' }, [TASK], 'teil 7'],
  ['at what its form shows', { scanned: true, inHand: { typ: 'teil', rid: 3 } }, [TASK], 'teil 3'],
  ['not with that of another installation', { code: 'K-2' }, ['ACTIVITIES.otherelement']],
  ['not with an unknown code', { code: '?' }, [NOT_FOUND]],
  ['not when the scan is cancelled', {}, []],
  ['without a second scan', { scanned: true }, [TASK]],
  ['without a scan where nothing has a code', { place: 9 }, [TASK]],
  ['without a scan where only a component with the same number has a code', { place: 10 }, [TASK]],
  ['without a scan where the place is unknown', { place: 0 }, [TASK]],
  ['without a scan in a room', { elements: 'raume' }, [TASK]],
  ['not when it is of a kind without a page', { typ: 'eq' }, ['ACTIVITIES.cantopen']],
])(
  'opens %s',
  async (
    _,
    { typ = 'tk', elements = 'anlagen', place = 7, code, scanned, inHand },
    expected,
    at = '',
  ) => {
    TestBed.configureTestingModule({
      providers: [
        provideDatabase(),
        provideIonicAngular(),
        provideScanner(),
        provideTranslateService(),
      ],
    });
    const happened: string[] = [];
    vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockImplementation(
      async (url) => happened.push(String(url)) > 0,
    );
    vi.spyOn(TestBed.inject(OverlaysService), 'presentAlert').mockImplementation(
      async (text) => void happened.push(text),
    );
    TestBed.inject(ToolsService).config.set([{ key: 'checkappbarcode', value: '1' }]);
    (TestBed.inject(Scanner) as TestScanner).next = code;
    const db = TestBed.inject(DbService);
    await insert(db, 'vrk_anlagen', { id: 7, barcode: 'K-1' }, { id: 8, barcode: 'K-2' });
    await insert(db, 'vrk_anlagen_teile', { id: 7, anlage_id: 8, barcode: 'P-1' });
    await insert(db, 'vrk_anlagen', { id: 9, barcode: 'undefined' });
    await insert(db, 'vrk_anlagen_teile', { id: 9, anlage_id: 8, barcode: null });
    await insert(db, 'vrk_anlagen', { id: 10 });
    await insert(db, 'vrk_anlagen_teile', { id: 10, anlage_id: 8, barcode: 'P-2' });
    const tx_data = JSON.stringify({ secuency: [{ rid: '10', typ: 'anlage', name: 'Pumpe' }] });
    await insert(db, 'vrk_tx', { akt_id: 1, tx_data, tx_catfirst: '[]' });
    const about = { akt_reftyp: typ, qctyp: elements as never, akt_instandhaltungsstandort: place };
    await insert(db, 'vrk_aktivitaeten', { akt_id: 1, akt_name: 'Prüfung', ...about });
    const [item] = (await loadActivities(db)).AKTs;
    await TestBed.inject(AktOpening).toEdit(item, scanned, inHand);
    expect(happened).toEqual(expected);
    expect(await openedOf(db, 'akt')).toBe(expected[0] === TASK ? 1 : 0);
    expect(await lastShown(db, 1)).toBe(at);
  },
);
