import { Component, computed, input, model } from '@angular/core';
import { IonSearchbar, IonToggle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { IonicNamesDirective } from '../../services/language/ionic-names.directive';

interface Texts {
  readonly titel: string;
  /** Labels of the switch. Few elements need neither that nor a search. */
  readonly all?: string;
  readonly pending?: string;
}

/** What a menu of elements says, by their kind. Some kinds have none. */
export const MENUS: Readonly<Record<string, Texts | undefined>> = {
  equipment: {
    titel: 'EQUIPMENT.equipments',
    all: 'EQUIPMENT.allequipments',
    pending: 'EQUIPMENT.pendingequipments',
  },
  raum: {
    titel: 'GENERAL.FM.rooms',
    all: 'GENERAL.FM.allrooms',
    pending: 'GENERAL.FM.pendingrooms',
  },
  anlage: {
    titel: 'ANLAGEN.units',
    all: 'ANLAGEN.allunits',
    pending: 'ANLAGEN.pendingunits',
  },
  /** Installations with their components. */
  technik: {
    titel: 'ANLAGEN.unitscomponents',
    all: 'ANLAGEN.allunitscomponents',
    pending: 'ANLAGEN.pendingunitscomponents',
  },
  gebaeude: { titel: 'GENERAL.FM.building' },
  objekt: { titel: 'GENERAL.FM.object' },
  /** Of a service check. */
  kategorie: {
    titel: 'GENERAL.GENERAL.categories',
    all: 'GENERAL.GENERAL.allcats',
    pending: 'GENERAL.GENERAL.pendingcats',
  },
};

/** The top of the menu of a `menu-pane`: its title, the switch that hides what is done, and the search. */
@Component({
  selector: 'menu-head',
  imports: [IonicNamesDirective, IonSearchbar, IonToggle, IonToolbar, TranslatePipe],
  template: `
    <ion-toolbar color="dark">
      <h2>{{ texts().titel | translate }}</h2>
      <ng-content />
    </ion-toolbar>
    @if (texts().all) {
      <ion-toggle
        justify="space-between"
        [checked]="nurunfertigek()"
        (ionChange)="nurunfertigek.set($event.detail.checked)"
      >
        <span>{{ (nurunfertigek() ? texts().pending! : texts().all!) | translate }}</span>
      </ion-toggle>
      <ion-searchbar
        placeholder="Filter"
        [value]="filtertext()"
        (ionInput)="filtertext.set($event.detail.value ?? '')"
      />
    }
    @if (empty()) {
      <p>{{ 'GENERAL.GENERAL.noentries' | translate }}</p>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
    }
    /* Each takes its place before it has drawn itself, or the list below would move. */
    ion-toolbar {
      min-height: 56px;
    }
    ion-toggle {
      min-height: 48px;
    }
    ion-searchbar {
      min-height: 64px;
    }
    /* The bar goes on to the edge that its menu keeps clear of. */
    ion-toolbar {
      width: auto;
      margin-inline-end: calc(-1 * var(--edge-right));
      padding-inline-end: var(--edge-right);
    }
    h2 {
      margin: 0;
      padding: 0 16px;
      font-size: 1.25rem;
    }
    ion-toggle {
      padding: 12px 16px 4px;
      font-size: 1.0625rem;
    }
    span {
      display: inline-block;
    }
    span::first-letter {
      text-transform: uppercase;
    }
    p {
      padding: 0 16px;
      text-align: center;
    }
  `,
})
export class MenuHeadComponent {
  readonly typ = input.required<string>();
  /** Nothing is found, or left. */
  readonly empty = input(false);
  readonly nurunfertigek = model(false);
  readonly filtertext = model('');

  protected readonly texts = computed(() => MENUS[this.typ()]!);
}
