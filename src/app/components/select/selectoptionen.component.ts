import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import {
  IonButton,
  IonContent,
  IonFooter,
  IonHeader,
  IonSearchbar,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { IonicNamesDirective } from '../../services/language/ionic-names.directive';
import { type Id, type ListRow, searchRows } from '../../services/lists/search';
import { DialogRef } from '../dialog/dialog-ref';
import { TitleDirective } from '../dialog/title.directive';
import { SuchListeComponent } from './such-liste.component';

interface Choice {
  /** Missing when the user cancelled. */
  elementid?: Id;
  elementname: string;
}

/** A tap marks a row; "OK" confirms the marked one, also while the filter hides it. */
@Component({
  selector: 'selectoptionen-liste',
  imports: [
    IonButton,
    IonContent,
    IonFooter,
    IonHeader,
    IonicNamesDirective,
    IonSearchbar,
    IonTitle,
    IonToolbar,
    SuchListeComponent,
    TitleDirective,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      @if (headertext()) {
        <ion-toolbar>
          <ion-title>{{ headertext() }}</ion-title>
        </ion-toolbar>
      }
      <ion-toolbar>
        <ion-searchbar placeholder="Filter" (ionInput)="search.set($event.detail.value ?? '')" />
      </ion-toolbar>
    </ion-header>
    <ion-content [scrollY]="false">
      <such-liste [rows]="rows()" [marked]="selection()" (choose)="selection.set($event.id)" />
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <div class="actions">
          <ion-button fill="clear" (click)="dialog.close({ elementname: '' })">
            {{ 'GENERAL.BUTTONS.cancel' | translate }}
          </ion-button>
          <ion-button (click)="validateSingle()">OK</ion-button>
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class SelectOptionenComponent {
  readonly dialog = inject<DialogRef<Choice>>(DialogRef);

  readonly headertext = input('');
  readonly items = input<readonly ListRow[]>([]);
  readonly scopevariable = input<Id>(0);
  readonly defaultText = input('');
  readonly nullauswahl = input(true);

  protected readonly search = signal('');
  private readonly options = computed(() =>
    this.nullauswahl() ? [{ id: 0, text: this.defaultText() }, ...this.items()] : [...this.items()],
  );
  private readonly getItems = computed(() => searchRows(this.options()));
  protected readonly rows = computed(() => this.getItems()(this.search()));
  protected readonly selection = linkedSignal<Id>(() =>
    this.items().length ? this.scopevariable() : 0,
  );

  protected validateSingle(): void {
    const found = this.options().find(({ id }) => id === this.selection());
    const elementname = found?.text ?? (this.nullauswahl() ? this.defaultText() : '');
    this.dialog.close({ elementid: this.selection(), elementname });
  }
}
