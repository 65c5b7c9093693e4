/*
 * Draws one record as a large button with its title and lines, and around it whatever else the row
 * asks for. The inputs say what the list allows, the fields of the row what this record allows,
 * and a control appears only where both agree. At the end stands either the bin, or an arrow if a
 * tap opens the row and no other button takes that place. The component changes nothing itself:
 * each control only emits, and the owner answers with new inputs.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonButton, IonCheckbox, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronForward, informationCircleOutline, trashOutline } from 'ionicons/icons';

import { isCode } from '../../../services/formats/text';
import type { EntryRow } from './rows';

// Only the icons that the template names itself. Those in a row's act, more or lines must be
// registered by whoever builds the row.
addIcons({ chevronForward, informationCircleOutline, trashOutline });

/** One record of a list; a tap opens it. What stands between its tags comes first. */
@Component({
  selector: 'entry-row',
  imports: [IonButton, IonCheckbox, IonIcon, TranslatePipe],
  template: `
    @let entry = row();
    @if (selectable()) {
      <ion-checkbox
        [checked]="selected()"
        [attr.aria-label]="entry.title"
        (ionChange)="tick.emit($event.detail.checked)"
      />
    }
    <ng-content />
    <button
      type="button"
      [disabled]="entry.closed"
      [attr.aria-pressed]="opening() ? null : selected()"
      (click)="opening() ? open.emit() : tick.emit(!selected())"
    >
      <strong [class.code]="isCode(entry.title)">{{ title() }}</strong>
      @for (line of entry.lines; track $index) {
        @if (line.text) {
          <span [class.warns]="line.warns" [class.code]="isCode(line.text)">
            {{ line.label ? (line.label | translate) + ': ' : '' }}
            @if (line.badge) {
              <b>{{ line.badge }}</b>
            }
            @if (line.icon) {
              <ion-icon [name]="line.icon" aria-hidden="true" />
            }
            {{ line.text }}
          </span>
        }
      }
      @if (entry.unclear) {
        <span class="unclear">{{ 'REGISTER.unclear' | translate }}</span>
      }
    </button>
    @if (entry.act; as button) {
      <!-- every row has one, and a long list is drawn sooner without the toolkit's -->
      <button
        type="button"
        class="act"
        [attr.aria-label]="(button.label | translate) + ': ' + entry.title"
        (click)="act.emit()"
      >
        <ion-icon [name]="button.icon" aria-hidden="true" />
      </button>
    }
    @if (entry.more?.named) {
      <ion-button
        fill="outline"
        class="named"
        [attr.aria-label]="(entry.more!.label | translate) + ': ' + entry.title"
        (click)="info.emit()"
      >
        <ion-icon slot="start" [name]="entry.more!.icon" />
        {{ entry.more!.label | translate }}
      </ion-button>
    } @else if (informing() || entry.more) {
      <ion-button
        fill="clear"
        [attr.aria-label]="
          (entry.more?.label ?? 'GENERAL.GENERAL.information' | translate) + ': ' + entry.title
        "
        (click)="info.emit()"
      >
        <ion-icon slot="icon-only" [name]="entry.more?.icon ?? 'information-circle-outline'" />
      </ion-button>
    }
    @if (deleting() && (!entry.online_id || entry.deletes) && !entry.closed) {
      <ion-button
        fill="clear"
        color="danger"
        [attr.aria-label]="('GENERAL.BUTTONS.delete' | translate) + ': ' + entry.title"
        (click)="delete.emit()"
      >
        <ion-icon slot="icon-only" name="trash-outline" />
      </ion-button>
    } @else if (opening() && (!entry.more || entry.more.named) && !entry.act && !entry.closed) {
      <ion-icon name="chevron-forward" aria-hidden="true" />
    }
  `,
  styleUrl: './entry-row.component.css',
  host: { '[class.double]': 'row().more?.named' },
})
export class EntryRowComponent {
  readonly row = input.required<EntryRow>();
  /** It has a check box. */
  readonly selectable = input(false);
  /** Ticking changes the row itself, which nobody would notice. */
  readonly selected = input(false);
  /** It can be deleted, unless the server knows it. */
  readonly deleting = input(false);
  /** Without it a tap ticks the row. */
  readonly opening = input(true);
  /**
   * Gives a button also to rows without more, with a general label and icon. A row that has more
   * gets its button even when this is false.
   */
  readonly informing = input(false);

  protected readonly isCode = isCode;
  /** Without a name the row would be blank where nothing else stands in it. */
  protected readonly title = computed(() => {
    // An empty title is filled with a dash only if no line has text. Without a title, a line 'HQ'
    // leaves the title empty, as the row can be read by its line; with only empty lines it becomes
    // '–'.
    const { title, lines } = this.row();
    return title || (lines.some(({ text }) => text) ? '' : '–');
  });

  /**
   * Comes from a tap on the large button, and only while opening is true; otherwise the same tap
   * emits tick. A closed row has this button disabled and emits neither from it.
   */
  readonly open = output();
  /**
   * The bin needs deleting, a row that isn't closed, and either no online_id or deletes set. A row
   * with online_id 7 and no deletes has none.
   */
  readonly delete = output();
  readonly info = output();
  readonly act = output();
  /**
   * The wanted state, from the check box or from a tap while opening is false. The tap sends the
   * opposite of selected, so the owner must pass the new value back, or a second tap sends the
   * same again.
   */
  readonly tick = output<boolean>();
}
