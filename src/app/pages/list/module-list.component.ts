import { Component, input, model, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, cloudDownloadOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import type { PictureGroup } from '../../services/pictures/kinds';
import type { Params } from '../../services/server/address';
import type { DownloadSearch, Found } from '../../services/transfer/download/download-search';
import { ListCardComponent, type Narrow } from './list-card.component';
import type { EntryRow } from './rows/rows';
import { DownloadCardComponent } from './search/download-card.component';

addIcons({ addCircleOutline, cloudDownloadOutline });

/**
 * The records of a module on the device, with the ways to new ones: made here, or found on the server.
 * What stands between its tags comes between their buttons.
 */
@Component({
  selector: 'module-list',
  imports: [BarButtonComponent, DownloadCardComponent, ListCardComponent, TranslatePipe],
  template: `
    <list-card
      [page]="page()"
      [titel]="titel()"
      [empty]="empty()"
      [hint]="hint()"
      [farbe]="farbe()"
      [pictures]="fromPage() ? undefined : pictures()"
      [(rows)]="rows"
      [loaded]="loaded()"
      [covered]="search().opened() || covered()"
      [fromPage]="fromPage()"
      [narrow]="narrow()"
      [ticksAll]="ticksAll()"
      (narrowed)="narrowed.emit()"
      (widened)="widened.emit()"
      (open)="open.emit($event)"
      (delete)="delete.emit($event)"
      (info)="info.emit($event)"
      (act)="act.emit($event)"
      (upload)="upload.emit()"
      (picturesSent)="picturesSent.emit()"
    >
      <ng-container bar>
        @if (adds()) {
          <bar-button
            icon="add-circle-outline"
            [label]="'GENERAL.BUTTONS.add' | translate"
            (do)="add.emit()"
          />
        }
        <ng-content />
        @if (downloads() && !fromPage()) {
          <bar-button
            icon="cloud-download-outline"
            [label]="'GENERAL.BUTTONS.download' | translate"
            (do)="search().find()"
          />
        }
      </ng-container>
    </list-card>
    @if (search().opened()) {
      <download-card
        [page]="page()"
        [farbe]="farbe()"
        [search]="search()"
        [covered]="covered()"
        (stored)="stored.emit()"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class ModuleListComponent<
  Row extends EntryRow,
  Result extends Found & EntryRow,
  Filter extends Params,
> {
  /** Route of the module, and keys of its title and of what it says without any rows. */
  readonly page = input.required<string>();
  readonly titel = input.required<string>();
  readonly empty = input.required<string>();
  readonly hint = input.required<string>();
  readonly farbe = input('mst');
  readonly pictures = input<readonly PictureGroup[]>();
  readonly rows = model.required<readonly Row[]>();
  readonly loaded = input(true);
  readonly search = input.required<DownloadSearch<Result, Filter>>();
  /** Another page has opened this one. */
  readonly fromPage = input(false);
  /** Another card of the page lies over both. */
  readonly covered = input(false);
  /** See `list-card`. */
  readonly narrow = input<Narrow>();
  readonly ticksAll = input(true);
  readonly adds = input(true);
  readonly downloads = input(true);

  readonly open = output<Row>();
  readonly delete = output<Row>();
  readonly info = output<Row>();
  readonly act = output<Row>();
  readonly upload = output();
  /** Pictures that an earlier upload had left behind have gone up. */
  readonly picturesSent = output();
  readonly narrowed = output();
  readonly widened = output();
  readonly add = output();
  /** Something was taken over from the server. */
  readonly stored = output();
}
