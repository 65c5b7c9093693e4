import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, createOutline } from 'ionicons/icons';

import { ReadingDotComponent } from '../../components/reader/reading-dot.component';
import { SoundButtonComponent } from '../../components/reader/sound-button.component';
import { VirtualForDirective } from '../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../components/virtual-list/virtual-list.component';
import { TagSearch } from '../../services/rfid/tag-search';
import type { Tagged } from '../../services/rfid/tagged';
import { ListFrameComponent } from '../list/list-frame.component';
import { EntryRowComponent } from '../list/rows/entry-row.component';
import type { EntryRow } from '../list/rows/rows';

addIcons({ addCircleOutline, createOutline });

interface TaggedRow extends EntryRow {
  readonly tagged: Tagged;
}

/**
 * The card with the equipment whose tags the reader hears, over the list of a page:
 *
 *     @if (tags.searching()) {
 *       <tag-search-card [adds]="…" (open)="…" />
 *     }
 */
@Component({
  selector: 'tag-search-card',
  imports: [
    EntryRowComponent,
    ListFrameComponent,
    ReadingDotComponent,
    SoundButtonComponent,
    TranslatePipe,
    VirtualForDirective,
    VirtualListComponent,
  ],
  template: `
    <list-frame
      page="EqListePage"
      [titel]="'EQUIPMENT.rfidtitle2' | translate"
      [scroll]="false"
      [hasBack]="true"
      (back)="tags.end()"
    >
      <reading-dot head />
      <div class="content">
        @if (tags.requestonlinefail()) {
          <p class="warning" role="status">{{ 'EQUIPMENT.requestonlinefail' | translate }}</p>
        }
        @if (rows().length) {
          <virtual-list>
            <entry-row
              *virtualFor="let row of rows(); key: tagOf"
              [class.free]="row.tagged.free"
              [row]="row"
              (open)="open.emit(row.tagged)"
              (act)="open.emit(row.tagged)"
            />
          </virtual-list>
        } @else {
          <p class="hint">{{ 'INVENTORY.holdreader' | translate }}</p>
        }
      </div>
      <sound-button bar />
    </list-frame>
  `,
  styles: `
    .content {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
    virtual-list {
      flex: 1;
    }
    p {
      margin: 16px;
      font-size: 1.0625rem;
    }
    .warning {
      border-radius: 8px;
      padding: 12px 16px;
      background: var(--ion-color-warning);
      color: var(--ion-color-warning-contrast);
    }
    .hint {
      margin-top: 32px;
      text-align: center;
      text-wrap: balance;
    }
    .free {
      color: var(--ion-color-danger);
    }
  `,
})
export class TagSearchCardComponent {
  protected readonly tags = inject(TagSearch);

  /** New items can be made here. */
  readonly adds = input.required<boolean>();

  /** The equipment, or a tag that none has: a new item can get it. */
  readonly open = output<Tagged>();

  protected readonly rows = computed(() =>
    this.tags.equipments().map((tagged) => taggedRow(tagged, this.adds())),
  );
  protected readonly tagOf = ({ tagged }: TaggedRow) => tagged.rfid;
}

export function taggedRow(tagged: Tagged, adds: boolean): TaggedRow {
  const { id = 0, rfid, bezeichnung, barcode, free } = tagged;
  const edit = { icon: 'create-outline', label: 'EQUIPMENT.edit' };
  const add = { icon: 'add-circle-outline', label: 'EQUIPMENT.add' };
  return {
    tagged,
    id,
    online_id: 0,
    title: bezeichnung || barcode || rfid,
    lines: bezeichnung ? [{ text: barcode }] : [],
    ...(free && !adds ? { closed: true } : { act: free ? add : edit }),
    selected: false,
  };
}
