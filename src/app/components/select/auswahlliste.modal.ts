import { Component, computed, inject, input, signal } from '@angular/core';
import { IonSearchbar, IonToolbar } from '@ionic/angular';

import { IonicNamesDirective } from '../../services/language/ionic-names.directive';
import {
  type Id,
  type ListRow,
  searchGroups,
  searchItems,
  type SelectGroup,
  type SelectItem,
} from '../../services/lists/search';
import { DialogFrameComponent } from '../dialog/dialog-frame.component';
import { DialogRef } from '../dialog/dialog-ref';
import { SuchListeComponent } from './such-liste.component';

interface Choice {
  elementid: Id;
  elementname: string;
}

/** Closes with the tapped entry; its id is empty when the user stays with what there was. */
@Component({
  selector: 'app-auswahlliste',
  imports: [
    DialogFrameComponent,
    IonicNamesDirective,
    IonSearchbar,
    IonToolbar,
    SuchListeComponent,
  ],
  template: `
    <dialog-frame
      [titel]="headertext()"
      [farbe]="farbe()"
      [scroll]="false"
      (back)="dialog.close({ elementid: '', elementname: '' })"
    >
      <ion-toolbar header>
        <ion-searchbar placeholder="Filter" (ionInput)="search.set($event.detail.value ?? '')" />
      </ion-toolbar>
      <such-liste [rows]="rows()" (choose)="validateSingle($event)" />
    </dialog-frame>
  `,
})
export class AuswahllistePageModal {
  readonly dialog = inject<DialogRef<Choice>>(DialogRef);

  readonly headertext = input('');
  readonly items = input<readonly SelectItem[] | readonly SelectGroup[]>([]);
  readonly groupSelect = input(false);
  readonly farbe = input('dark');

  protected readonly search = signal('');
  private readonly getItems = computed(() =>
    this.groupSelect()
      ? searchGroups(this.items() as readonly SelectGroup[])
      : searchItems(this.items() as readonly SelectItem[]),
  );
  protected readonly rows = computed(() => this.getItems()(this.search()));

  protected validateSingle({ id, text }: ListRow): void {
    this.dialog.close({ elementid: id, elementname: text });
  }
}
