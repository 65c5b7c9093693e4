import { Component, computed, inject, input, output } from '@angular/core';
import { IonCheckbox, IonIcon, IonTextarea } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronDown, chevronUp } from 'ionicons/icons';

import { dateText } from '../../components/datum/date-text';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { getTime } from '../../services/formats/dates';
import { ToolsService } from '../../services/state/tools.service';
import type { Tour } from './akt-items';
import { lacksReason, type TourNotes } from './tours';

addIcons({ chevronDown, chevronUp });

/** One date of a periodical activity. Once it is to go up, it asks who did it and what to remark. */
@Component({
  selector: 'akt-tour',
  imports: [ChoiceFieldComponent, IonCheckbox, IonIcon, IonTextarea, TranslatePipe],
  template: `
    @let it = tour();
    <div class="head">
      @if (selectable()) {
        <ion-checkbox
          [checked]="selected()"
          [attr.aria-label]="it.name"
          (ionChange)="tick.emit($event.detail.checked)"
        />
      }
      <button
        type="button"
        [attr.aria-expanded]="shown()"
        (click)="changed.emit({ show: +!it.show })"
      >
        <span class="marker" [class]="it.df ? 'gc' : 'rc'"></span>
        <span>
          <strong>{{ it.name }}</strong>
          {{ when() }}
        </span>
        <ion-icon [name]="shown() ? 'chevron-up' : 'chevron-down'" aria-hidden="true" />
      </button>
    </div>
    @if (selected()) {
      <div class="fields">
        <choice-field
          [name]="'GENERAL.GENERAL.responsible' | translate"
          [title]="'GENERAL.GENERAL.users' | translate"
          [items]="users()"
          [value]="it.rma_userid"
          [none]="'GENERAL.GENERAL.selectuser' | translate"
          (chosen)="changed.emit({ rma_userid: +$event })"
        />
        <h2>{{ 'ACTIVITIES.remark1' | translate }}</h2>
        <ion-textarea
          fill="outline"
          [autoGrow]="true"
          [rows]="1"
          [attr.aria-label]="'ACTIVITIES.remark1' | translate"
          [value]="it.rma_besch"
          (ionInput)="changed.emit({ rma_besch: $event.detail.value ?? '' })"
        />
        @if (!it.df) {
          <h2>{{ 'ACTIVITIES.remark2' | translate }}</h2>
          <ion-textarea
            fill="outline"
            [autoGrow]="true"
            [rows]="1"
            [class]="lacking() ? 'ion-invalid ion-touched' : ''"
            [errorText]="'ACTIVITIES.reason' | translate"
            [attr.aria-label]="'ACTIVITIES.remark2' | translate"
            [value]="it.rma_begr"
            (ionInput)="changed.emit({ rma_begr: $event.detail.value ?? '' })"
          />
        }
      </div>
    }
    @if (shown()) {
      <ng-content />
    }
  `,
  styles: `
    :host {
      display: block;
      border-bottom: 1px solid var(--ion-border-color);
    }
    .head {
      display: flex;
      background: var(--surface);
    }
    ion-checkbox {
      display: flex;
      align-items: center;
      padding-inline: 16px 8px;
    }
    button {
      display: flex;
      flex: 1;
      align-items: center;
      gap: 12px;
      min-height: 60px;
      border: 0;
      padding: 8px 12px;
      background: none;
      color: inherit;
      font: inherit;
      font-size: 0.9375rem;
      text-align: start;
    }
    button > span:nth-child(2) {
      display: grid;
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
      hyphens: auto;
    }
    strong {
      font-size: 1.0625rem;
    }
    .fields {
      background: var(--surface);
    }
  `,
})
export class AktTourComponent {
  readonly tour = input.required<Tour>();
  readonly selectable = input(false);
  readonly selected = input(false);

  readonly tick = output<boolean>();
  readonly changed = output<TourNotes>();

  protected readonly users = inject(ToolsService).users;
  protected readonly shown = computed(() => this.tour().show);
  protected readonly lacking = computed(() => lacksReason(this.tour()));
  protected readonly when = computed(() => {
    const { start, end } = this.tour();
    return `${dateText(start)}${getTime(start, end)}`;
  });
}
