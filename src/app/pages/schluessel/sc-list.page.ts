import { Component, computed, inject, linkedSignal, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { search } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { Codes } from '../../components/code/codes.service';
import { ScanButtonComponent } from '../../components/code/scan-button.component';
import { getlocalDate } from '../../services/formats/dates';
import { escapeText } from '../../services/formats/text';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ToolsService } from '../../services/state/tools.service';
import { DownloadRoad } from '../../services/transfer/download/download-road.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { EntryListComponent } from '../list/rows/entry-list.component';
import { SearchPaneComponent } from '../list/search/search-pane.component';
import { KeyCalls } from './key-calls.service';
import { KeyFormComponent, type OpenedKey } from './key-form.component';
import { newIssue, newReturn } from './key-move';
import { KeySearch } from './key-search';
import { AUSGABE, type Key, type KeyLists, kindOfCode } from './keys';

addIcons({ search });

/** Keys are given out and come back. All of it is on the server: nothing is kept on the device. */
@Component({
  selector: 'app-sc-liste',
  imports: [
    BarButtonComponent,
    EntryListComponent,
    IonButton,
    KeyFormComponent,
    ListFrameComponent,
    ScanButtonComponent,
    SearchPaneComponent,
    TranslatePipe,
  ],
  templateUrl: './sc-list.page.html',
  styleUrl: './sc-list.page.css',
})
export class ScListePage {
  private readonly calls = inject(KeyCalls);
  private readonly codes = inject(Codes);
  private readonly downloads = inject(DownloadRoad);
  private readonly overlays = inject(OverlaysService);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);

  protected readonly lists = signal<KeyLists | undefined>(undefined);
  protected readonly failed = signal(false);
  protected readonly search = new KeySearch(computed(() => this.lists()?.objekte ?? []));
  protected readonly rows = this.search.rows;
  /** A phone shows the fields in place of the results. */
  protected readonly refining = signal(false);
  /** What was saved just now. */
  protected readonly done = linkedSignal({ source: this.search.filter, computation: () => '' });
  protected readonly opened = signal<OpenedKey | undefined>(undefined);

  private readonly list = viewChild(EntryListComponent);

  constructor() {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.lists.set(await this.downloads.ask(() => this.calls.getScObjekte()));
    this.failed.set(!this.lists());
  }

  protected async getSchluessel(): Promise<void> {
    this.done.set('');
    if (!(await this.search.getSchluessel())) return;
    this.refining.set(false);
    void this.list()?.toTop();
  }

  protected async scan(): Promise<void> {
    const code = await this.codes.scan();
    if (!code) return;
    const kind = kindOfCode(code);
    if (!kind) return this.tell('ANLAGEN.barcodenotfound', 'attention');
    const { istausgabe } = this.search.filter();
    const found = await this.downloads.ask(() =>
      this.calls.searchSchluessel(code, kind, istausgabe),
    );
    if (!found) return;
    const [key] = found.keys ?? [];
    if (!found.keys) return this.tell('SCHLUESSEL.barcodenotfound', 'info');
    if (!key) return this.tell('SCHLUESSEL.barcodewithoutinformation', 'info');
    if (istausgabe === AUSGABE && !key.max)
      return this.tell('SCHLUESSEL.noneavailable', 'info', key.bezeichnung);
    await this.do(key);
    this.search.goTo(key, found.objekt);
  }

  /** Opens the form. Only the server knows from where a key can come back. */
  protected async do(key: Key): Promise<void> {
    const { istausgabe } = this.search.filter();
    const start = { istausgabe, user: this.tools.userId(), datetime: getlocalDate() };
    this.done.set('');
    if (istausgabe === AUSGABE)
      return this.opened.set({ key, quellen: [], move: newIssue(key, start) });
    const quellen = await this.downloads.ask(() => this.calls.getRueckgabeQuelle(key));
    if (quellen) this.opened.set({ key, quellen, move: newReturn(key.kind, quellen, start) });
  }

  /** What is there may have changed meanwhile. `saved` is the key of what went well. */
  protected async backtoListe(saved = ''): Promise<void> {
    const name = this.opened()!.key.bezeichnung;
    this.opened.set(undefined);
    this.done.set(saved && this.translate.instant(saved, { name }));
    await this.search.getSchluessel(escapeText(this.done()));
  }

  private tell(key: string, header: 'attention' | 'info', name = ''): Promise<void> {
    const text = (each: string): string => this.translate.instant(each, { name: escapeText(name) });
    return this.overlays.presentAlert(text(key), text(`GENERAL.ALERTS.${header}`));
  }
}
