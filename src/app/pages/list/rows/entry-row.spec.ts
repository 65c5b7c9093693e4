/*
 * Builds rows from meters with missing names or path parts and compares the text that ends up in
 * the row's button. Empty parts of a path must leave no separator behind, and a meter without
 * anything must still show a dash.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';

import { meterRow } from '../../en/en-stock';
import { EntryRowComponent } from './entry-row.component';

it.each([
  ['Z-1', 'HQ->B1->Wasser', 'Z-1 HQ › B1 › Wasser'],
  [null, 'HQ->B1->', 'HQ › B1'],
  ['Z-1', 'HQ->', 'Z-1 HQ'],
  ['Z-1', 'HQ->->Wasser', 'Z-1 HQ › Wasser'],
  ['', '', '–'],
])('a meter "%s" at "%s" is a row that can be read', async (e_datensammler, path, text) => {
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const row = TestBed.createComponent(EntryRowComponent);
  row.componentRef.setInput('row', meterRow({ e_datensammler, bezeichnung2: path }, 7, 7));
  await row.whenStable();
  // The first native button is the one with title and lines; the act button would come after it.
  const button: HTMLElement = row.nativeElement.querySelector('button');
  const lines = [...button.children].map((line) => line.textContent.trim());
  expect(lines.join(' ').replaceAll('\u00a0', ' ')).toBe(text);
});
