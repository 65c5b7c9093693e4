import {
  afterRenderEffect,
  Component,
  ElementRef,
  inject,
  input,
  model,
  output,
  signal,
} from '@angular/core';
import { IonButton, IonIcon, IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';

import { DbService } from '../../services/db/db.service';
import { type AutocompleteKind, getAutocomplete } from '../../services/lists/autocomplete';

addIcons({ checkmark });

/** A text field that offers what other records hold, from the third letter on. */
@Component({
  selector: 'suggest-field',
  imports: [IonButton, IonIcon, IonInput, TranslatePipe],
  template: `
    <ion-input
      fill="outline"
      [value]="value()"
      [attr.aria-label]="label()"
      (ionInput)="typed('' + ($event.detail.value ?? ''))"
    >
      @if (open() && items().length) {
        <ion-button
          slot="end"
          fill="clear"
          [attr.aria-label]="'GENERAL.BUTTONS.close' | translate"
          (click)="open.set(false)"
        >
          <ion-icon slot="icon-only" name="checkmark" />
        </ion-button>
      }
    </ion-input>
    @if (open() && items().length) {
      <div class="items">
        @for (item of items(); track item) {
          <button type="button" (click)="take(item)">{{ item }}</button>
        }
      </div>
    }
  `,
  styles: `
    /* It is scrolled into view with its name, and where the keyboard lies over the page above that. */
    :host {
      display: block;
      scroll-margin-block: 48px calc(16px + var(--keyboard, 0px));
    }
    /* It doesn't make the field higher. */
    ion-button {
      margin-block: -4px;
    }
    .items {
      overflow-y: auto;
      /* above the keyboard there is room for the field too */
      max-height: clamp(var(--touch), 35vh, 240px);
      margin-top: 4px;
      border: 1px solid var(--text-2);
      border-radius: 10px;
      background: var(--surface);
    }
    button {
      display: block;
      width: 100%;
      min-height: var(--touch);
      border: 0;
      padding: 8px 12px;
      background: none;
      color: inherit;
      font: inherit;
      font-size: 1.0625rem;
      text-align: start;
    }
    button + button {
      border-top: 1px solid var(--ion-border-color);
    }
  `,
})
export class SuggestFieldComponent {
  private readonly db = inject(DbService);

  readonly value = model<string | null>('');
  readonly typ = input.required<AutocompleteKind>();
  /** Said by screen readers. */
  readonly label = input('');
  /** A suggestion was tapped, and is the value by now. */
  readonly taken = output<string>();

  protected readonly items = signal<readonly string[]>([]);
  protected readonly open = signal(false);

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterRenderEffect(() => {
      if (this.open() && this.items().length) host.scrollIntoView({ block: 'nearest' });
    });
  }

  protected async typed(text: string): Promise<void> {
    this.value.set(text);
    // the names of categories begin with their numbers
    const items = await getAutocomplete(this.db, text, this.typ(), this.typ() === 'cat');
    if (this.value() !== text) return;
    this.items.set(items ?? []);
    this.open.set(true);
  }

  protected take(item: string): void {
    this.open.set(false);
    this.value.set(item);
    this.taken.emit(item);
  }
}
