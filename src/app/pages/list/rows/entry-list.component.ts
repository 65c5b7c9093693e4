/*
 * Draws a mixed sequence of headings and records through a virtual list. A row with a heading
 * becomes a plain title with its lines and offers no actions; any other becomes an entry-row,
 * whose events are passed on together with the row they belong to. The list keeps no state of its
 * own about the rows: ticks are only reported, and show once the owner passes rows with the new
 * state.
 */
import { Component, inject, input, output, viewChild } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { businessOutline, layersOutline } from 'ionicons/icons';

import { VirtualForDirective } from '../../../components/virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../../../components/virtual-list/virtual-list.component';
import { drawn } from '../../../services/screen/drawn';
import { ToolsService } from '../../../services/state/tools.service';
import { EntryRowComponent } from './entry-row.component';
import type { EntryRow } from './rows';

// For the headings: 'etage' gets the layers, 'liste' gets no icon, and any other heading gets the
// building. Icons that a row names itself have to be registered elsewhere.
addIcons({ businessOutline, layersOutline });

/** Records of any number. Give it a height. */
@Component({
  selector: 'entry-list',
  imports: [EntryRowComponent, IonIcon, VirtualForDirective, VirtualListComponent],
  template: `
    <virtual-list>
      <ng-container *virtualFor="let row of rows()">
        @if (row.heading) {
          <h2 [class]="row.heading">
            @if (row.heading !== 'liste') {
              <ion-icon
                [name]="row.heading === 'etage' ? 'layers-outline' : 'business-outline'"
                aria-hidden="true"
              />
            }
            <span>{{ row.title || '–' }}</span>
            @for (line of row.lines; track $index) {
              <small>{{ line.text }}</small>
            }
          </h2>
        } @else {
          <entry-row
            [row]="row"
            [selectable]="selectable() && !row.fixed"
            [selected]="row.selected"
            [deleting]="deleting()"
            [opening]="opening()"
            [informing]="informing()"
            (open)="open.emit(row)"
            (delete)="delete.emit(row)"
            (info)="info.emit(row)"
            (act)="act.emit(row)"
            (tick)="tick.emit({ row, selected: $event })"
          >
            @if (row.prio !== undefined) {
              <span class="marker" [class]="row.prio"></span>
            }
            @if (row.progress; as done) {
              <span class="status" [class]="done.cls" [class.wide]="wide()">{{ done.text }}</span>
            }
          </entry-row>
        }
      </ng-container>
    </virtual-list>
  `,
  styles: `
    :host {
      display: flex;
      min-height: 0;
    }
    virtual-list {
      flex: 1;
    }
    h2 {
      display: flex;
      align-items: center;
      gap: 12px;
      min-height: 48px;
      margin: 0;
      padding: 8px 16px;
      background: color-mix(in srgb, var(--ion-color-dark) 78%, var(--surface));
      color: var(--ion-color-dark-contrast);
      font-size: 1.0625rem;
      font-weight: 600;
    }
    .liste {
      flex-wrap: wrap;
      gap: 0;
      border-bottom: 1px solid var(--ion-border-color);
    }
    small {
      flex-basis: 100%;
      font-size: 0.9375rem;
      font-weight: 400;
    }
    .liste span::first-letter {
      text-transform: uppercase;
    }
    .marker {
      margin-inline: 4px;
    }
    /* it says how urgent the record is, not how much of it is done */
    span.marker::after {
      content: none;
    }
    .status {
      width: 80px;
      margin: 8px 0 8px 8px;
      padding-inline: 4px;
      text-align: center;
    }
    .status.wide {
      width: 136px;
    }
    .gebaeude {
      background: var(--ion-color-dark);
    }
  `,
})
export class EntryListComponent<Row extends EntryRow> {
  /**
   * Headings and records share this one array, in the order in which they are drawn; nothing is
   * sorted or grouped here.
   */
  readonly rows = input.required<readonly Row[]>();
  /**
   * Applies to the list as a whole; a row with fixed set has no check box even so.
   */
  readonly selectable = input(false);
  /**
   * Only permits the bin. Whether a row gets one is decided in entry-row, from its online_id,
   * deletes and closed.
   */
  readonly deleting = input(false);
  /** Without it a tap on a row ticks it. */
  readonly opening = input(true);
  /** Rows have a button for more about them. */
  readonly informing = input(false);

  /**
   * Held uncalled and read in the template, where it widens the progress field from 80 to 136
   * pixels.
   */
  protected readonly wide = inject(ToolsService).useBigclass;
  /**
   * Exists only once the view has been created; reading it earlier throws, so toTop() can't be
   * used from a constructor.
   */
  private readonly list = viewChild.required(VirtualListComponent);

  readonly open = output<Row>();
  readonly delete = output<Row>();
  readonly info = output<Row>();
  readonly act = output<Row>();
  /**
   * Here selected is the state that the row should get, not the one it has: a tap on an unticked
   * row reports true.
   */
  readonly tick = output<{ row: Row; selected: boolean }>();

  /** Also when it comes back into view with this: hidden lists don't scroll. */
  async toTop(): Promise<void> {
    // Scrolling has to wait for this. Called right after the list is shown again, it would still
    // meet a hidden element and have no effect.
    await drawn();
    this.list().toTop();
  }
}
