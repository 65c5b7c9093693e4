import { Component, computed, input, output } from '@angular/core';
import { IonButton, IonCheckbox, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmarkCircle, chevronForward, informationCircleOutline } from 'ionicons/icons';

import { dateText } from '../../components/datum/date-text';
import { getTime } from '../../services/formats/dates';
import { ELEMENT_ICONS } from '../menu/element-icons';
import { type AktItem, isToDo } from './akt-items';

addIcons({ checkmarkCircle, chevronForward, informationCircleOutline });

/** An activity in its list; a tap opens it. */
@Component({
  selector: 'akt-row',
  imports: [IonButton, IonCheckbox, IonIcon, TranslatePipe],
  template: `
    @let akt = item();
    @if (selectable()) {
      <ion-checkbox
        [checked]="selected()"
        [attr.aria-label]="akt.name"
        (ionChange)="tick.emit($event.detail.checked)"
      />
    }
    <button type="button" [disabled]="!akt.hasPage" (click)="open.emit()">
      <span class="text">
        <strong>
          @if (akt.abfolge) {
            {{ akt.abfolge }}.
          }
          {{ akt.name }}
        </strong>
        <span class="state">
          @if (akt.hasPage) {
            <span class="status" [class]="akt.cls">{{ akt.status }}</span>
          }
          @if (akt.typ2 !== 'Qs') {
            <ion-icon [name]="icon()" aria-hidden="true" />
          }
          {{ akt.typtext | translate }}
          @if (akt.special) {
            <b>S</b>
          }
        </span>
        @if (where()) {
          <span>{{ where() }}</span>
        }
        @if (dated()) {
          <span>{{ when() }}</span>
        }
        @if (!akt.hasPage) {
          <span>{{ 'ACTIVITIES.cantopen' | translate }}</span>
        }
      </span>
      @if (akt.df) {
        <ion-icon
          name="checkmark-circle"
          class="done"
          [attr.aria-label]="'ACTIVITIES.approved' | translate"
        />
      } @else if (active() && akt.hasPage) {
        <ion-icon name="chevron-forward" aria-hidden="true" />
      }
    </button>
    @if (dated() && akt.typ === 'Tk') {
      <ion-button
        fill="clear"
        [attr.aria-label]="('GENERAL.GENERAL.information' | translate) + ': ' + akt.name"
        (click)="info.emit()"
      >
        <ion-icon slot="icon-only" name="information-circle-outline" />
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      border-bottom: 1px solid var(--ion-border-color);
      background: var(--surface);
    }
    /* What can be done now stands out. */
    :host(.active) {
      box-shadow: inset 6px 0 var(--ion-color-primary);
    }
    :host(.later) .text {
      color: var(--text-2);
    }
    ion-checkbox {
      display: flex;
      align-items: center;
      align-self: stretch;
      padding-inline: 16px 8px;
    }
    button {
      display: flex;
      flex: 1;
      align-items: center;
      gap: 12px;
      align-self: stretch;
      min-width: 0;
      border: 0;
      padding: 10px 12px;
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
    }
    .text {
      display: grid;
      flex: 1;
      gap: 2px;
      min-width: 0;
      overflow-wrap: anywhere;
      hyphens: auto;
    }
    .text > span {
      color: var(--text-2);
      font-size: 0.9375rem;
    }
    .text > .state {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 8px;
      margin-block: 2px;
    }
    .status {
      min-width: 64px;
      min-height: 28px;
      padding-block: 0;
      border-radius: 8px;
    }
    strong {
      font-size: 1.0625rem;
      font-weight: 600;
    }
    b {
      border-radius: 4px;
      padding: 0 6px;
      background: var(--ion-color-primary);
      color: var(--ion-color-primary-contrast);
    }
    ion-icon {
      flex: none;
      font-size: 20px;
    }
    .done {
      color: var(--status-green);
      font-size: 28px;
    }
  `,
  host: {
    '[class.active]': 'active() && isToDo(item())',
    '[class.later]': '!active() && isToDo(item())',
  },
})
export class AktRowComponent {
  readonly item = input.required<AktItem>();
  /** It can be done here and now. */
  readonly active = input(false);
  readonly selectable = input(false);
  readonly selected = input(false);
  /** Those of a tour have its date, and say no more than what to do where. */
  readonly dated = input(true);

  readonly open = output();
  readonly tick = output<boolean>();
  readonly info = output();

  protected readonly isToDo = isToDo;
  /** What it is about. */
  protected readonly icon = computed(() => {
    const { qctyp } = this.item();
    if (qctyp === 'Raum') return ELEMENT_ICONS.raum;
    return qctyp === 'Equipment' ? ELEMENT_ICONS.equipment : ELEMENT_ICONS.anlage;
  });
  protected readonly where = computed(() => {
    const { objekt, sort, standort } = this.item();
    // many locations are named after their object
    const place = sort.includes(objekt) ? [sort] : [objekt, sort];
    return [...place, this.dated() && standort].filter(Boolean).join(' · ');
  });
  protected readonly when = computed(() => {
    const { start, end } = this.item();
    return `${dateText(start)}${getTime(start, end)}`;
  });
}
