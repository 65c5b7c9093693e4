import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, output } from '@angular/core';
import { IonButton, IonCheckbox, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { informationCircleOutline } from 'ionicons/icons';

import type { Aktdata } from '../../services/activities/offered';
import type { Times } from '../../services/activities/times';
import { DialogService } from '../dialog/dialog.service';
import { PopuphelperPage } from './aktinfo.page';

addIcons({ informationCircleOutline });

/** An activity in a short list: what and when it is, and what the server tells of it. */
@Component({
  selector: 'activity-row',
  imports: [IonButton, IonCheckbox, IonIcon, NgTemplateOutlet, TranslatePipe],
  template: `
    @let akt = activity();
    <ng-template #text>
      <span class="text">
        <strong>{{ akt.name }}</strong>
        <span>{{ line() }}</span>
      </span>
    </ng-template>
    @if (selectable()) {
      <ion-checkbox
        labelPlacement="end"
        justify="start"
        [checked]="selected()"
        (ionChange)="tick.emit($event.detail.checked)"
      >
        <ng-container [ngTemplateOutlet]="text" />
      </ion-checkbox>
    } @else {
      <ng-container [ngTemplateOutlet]="text" />
    }
    @if (akt.info) {
      <ion-button
        fill="clear"
        [attr.aria-label]="('GENERAL.GENERAL.information' | translate) + ': ' + akt.name"
        (click)="showAlertAkt()"
      >
        <ion-icon slot="icon-only" name="information-circle-outline" />
      </ion-button>
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 12px;
      min-height: 60px;
      border-bottom: 1px solid var(--ion-border-color);
      padding: 4px 12px;
      background: var(--surface);
    }

    /* A tap on the edge or the text ticks the row. */
    ion-checkbox {
      display: flex;
      flex: 1;
      align-items: center;
      align-self: stretch;
      min-width: 0;
      margin: -4px 0 -4px -12px;
      padding-inline-start: 12px;
    }

    ion-checkbox::part(label) {
      white-space: normal;
    }

    .text {
      display: grid;
      flex: 1;
      gap: 2px;
      min-width: 0;
      overflow-wrap: anywhere;
      hyphens: auto;
    }

    .text span {
      color: var(--text-2);
      font-size: 0.9375rem;
    }
  `,
})
export class ActivityRowComponent {
  private readonly dialogs = inject(DialogService);

  readonly activity = input.required<Times & { readonly name: string; readonly info?: Aktdata }>();
  /** Its type code; tours have none. */
  readonly typ = input('');
  readonly selectable = input(false);
  readonly selected = input(false);

  readonly tick = output<boolean>();

  protected readonly line = computed(() => {
    const { date, period } = this.activity();
    return [this.typ(), date, period].filter(Boolean).join(' · ');
  });

  protected showAlertAkt(): void {
    const typ = this.typ() ? 'akt' : 'rma';
    void this.dialogs.openPopover(PopuphelperPage, { typ, aktdata: this.activity().info });
  }
}
