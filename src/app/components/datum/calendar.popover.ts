import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { IonButton, IonContent, IonDatetime, IonFooter, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { converttoJSDate, getlocalDate } from '../../services/formats/dates';
import { IonicNamesDirective } from '../../services/language/ionic-names.directive';
import { LanguageService } from '../../services/language/language.service';
import { DialogRef } from '../dialog/dialog-ref';

/** Dates without end lie in 9999: a list of all years until then would freeze the page for half a minute. */
const LAST_LISTED = 2100;

/** Closes with the chosen day, or day and time, as ISO 8601 text. */
@Component({
  selector: 'app-calendar',
  imports: [
    IonButton,
    IonContent,
    IonDatetime,
    IonFooter,
    IonicNamesDirective,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    <ion-content>
      <ion-datetime
        size="cover"
        [presentation]="withTime() ? 'date-time' : 'date'"
        [locale]="german() ? 'de-DE' : 'en-US'"
        [firstDayOfWeek]="german() ? 1 : 0"
        hourCycle="h23"
        [min]="min()"
        [max]="max()"
        [yearValues]="years()"
        [value]="start()"
        (ionChange)="chosen.set('' + $event.detail.value)"
      >
        <span slot="time-label">{{ 'GENERAL.datetime' | translate }}</span>
      </ion-datetime>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <div class="actions">
          <ion-button fill="clear" (click)="dialog.close()">
            {{ 'GENERAL.BUTTONS.cancel' | translate }}
          </ion-button>
          <ion-button (click)="dialog.close(chosen())">OK</ion-button>
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
  styles: `
    ion-datetime {
      --background: var(--surface);
    }

    ion-datetime::part(calendar-day) {
      width: var(--touch);
      height: var(--touch);
      font-size: 1.0625rem;
    }

    /* A phone that lies on its side shows five weeks at once. */
    @media (max-height: 480px) {
      ion-datetime::part(calendar-day) {
        height: 38px;
        border-radius: 19px;
      }
    }

    ion-datetime::part(time-button) {
      display: grid;
      place-items: center;
      min-width: 88px;
      min-height: var(--touch);
      font-size: 1.25rem;
    }
  `,
})
export class CalendarPopover {
  readonly dialog = inject<DialogRef<string>>(DialogRef);
  private readonly language = inject(LanguageService);

  /** Empty starts at today. */
  readonly value = input('');
  readonly withTime = input(false);
  readonly min = input('');
  readonly max = input('');

  protected readonly german = computed(() => this.language.selected() === 'de');
  protected readonly start = computed(() => {
    const value = (converttoJSDate(this.value()) || getlocalDate()).slice(0, 19);
    // Of the three the one in the middle lies within the limits: only that one can be marked.
    return [this.min(), value, this.max()].sort()[1];
  });
  protected readonly years = computed(() => {
    const [first, last] = [this.min(), this.max()].map((date) => Number(date.slice(0, 4)));
    const years = { length: Math.min(last, LAST_LISTED) - first + 1 };
    const listed = Array.from(years, (_, i) => first + i);
    return last > LAST_LISTED ? [...listed, last] : listed;
  });
  protected readonly chosen = linkedSignal(() => this.start());
}
