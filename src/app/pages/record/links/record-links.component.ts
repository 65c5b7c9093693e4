import { Component, computed, effect, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { hammerOutline, warningOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DbService } from '../../../services/db/db.service';
import { PLACES } from '../../../services/elements/kinds';
import { countFound, FOUND } from '../../../services/evaluation/counts/found';
import { log } from '../../../services/log';
import { ModuleService } from '../../../services/modules/module.service';
import { onViewEntered } from '../../../services/screen/view-entered';
import { onUploadEnded } from '../../../services/transfer/upload/upload-ended';
import { OpenList } from '../../mst/open-list.service';
import type { FormRecord, RecordKind } from '../record-kind';

addIcons({ hammerOutline, warningOutline });

/** The ways from a record to its faults and defects, with their numbers, as buttons of its bar. */
@Component({
  selector: 'record-links',
  imports: [BarButtonComponent, TranslatePipe],
  template: `
    @if (has('faults', 'anl-stoerung')) {
      <bar-button
        icon="hammer-outline"
        state="rc"
        [label]="'REGISTER.faults' | translate"
        [count]="itemSto()"
        (do)="stoCreate()"
      />
    }
    @if (has('defects', 'mangel')) {
      <bar-button
        icon="warning-outline"
        state="gc"
        [label]="'REGISTER.defects' | translate"
        [count]="mangelCount()"
        (do)="mglListe()"
      />
    }
  `,
  styles: ':host { display: contents }',
})
export class RecordLinksComponent {
  private readonly db = inject(DbService);
  private readonly lists = inject(OpenList);
  private readonly modules = inject(ModuleService);

  readonly kind = input.required<RecordKind>();
  readonly record = input.required<FormRecord>();
  readonly objekt_id = input.required<number>();

  private readonly place = computed(() => PLACES[this.kind().element]);
  protected readonly itemSto = signal(0);
  protected readonly mangelCount = signal(0);

  constructor() {
    // not the record itself, which changes with every letter that is typed
    const id = computed(() => this.record().id);
    effect(() => void this.count(id()));
    // The lists lie over this page and may have changed both. What they send may still be on its way.
    onViewEntered(() => this.count(id()));
    onUploadEnded(() => this.count(id()));
  }

  protected has(link: RecordKind['links'][number], modul: string): boolean {
    return this.kind().links.includes(link) && this.modules.module().includes(modul);
  }

  protected stoCreate(): Promise<boolean> {
    return this.lists.faults({
      stoid: 0,
      typ: this.place().mst,
      mstname: this.name(),
      selectedItem: this.record().id,
      selectedObjekt_id: this.objekt_id(),
      ref_id: 0,
      akt_id: 0,
      quest_id: 0,
      beschreibung: '',
    });
  }

  protected mglListe(): Promise<boolean> {
    return this.lists.defects({
      mglid: 0,
      typ: this.place().mst,
      mstname: this.name(),
      selectedItem: this.record().id,
      selectedObjekt_id: this.objekt_id(),
      mangeltyp: 'gw',
      mangeltech_id: 0,
      ref_id: 0,
      ref_typ: '',
    });
  }

  private name(): string {
    return `${this.record()[this.kind().name] ?? ''}`;
  }

  private async count(id: number): Promise<void> {
    const at = { [this.place().column]: id };
    try {
      this.itemSto.set(await countFound(this.db, FOUND.getStoCountAlle(at)));
      this.mangelCount.set(await countFound(this.db, FOUND.getMglCountAlle(at)));
    } catch (error) {
      log('getMglCount', error);
    }
  }
}
