import { Component, computed, inject, input, model, output, resource } from '@angular/core';
import { IonButton, IonIcon, IonInput, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { search } from 'ionicons/icons';

import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { DbService } from '../../services/db/db.service';
import { getGebaeude } from '../../services/places/groups';
import { ListFrameComponent } from '../list/list-frame.component';
import { EntryListComponent } from '../list/rows/entry-list.component';
import type { EntryRow } from '../list/rows/rows';

addIcons({ search });

/** What is searched for; 0 is nothing chosen. It lives as long as the page. */
export interface RegisterSearch {
  readonly objekt_id: number;
  readonly geb_id: number;
  readonly name: string;
}

export interface Found {
  /** Those that are as the server has them. */
  readonly rows: readonly EntryRow[];
  /** How many others match: they were changed here, and the list below has them. */
  readonly changed: number;
}

/** The card that finds a record on the device; what else it filters by stands between its tags. */
@Component({
  selector: 'register-search',
  imports: [
    ChoiceFieldComponent,
    EntryListComponent,
    IonButton,
    IonIcon,
    IonInput,
    IonToolbar,
    ListFrameComponent,
    TranslatePipe,
  ],
  template: `
    <list-frame
      [page]="page()"
      [titel]="titel() | translate"
      [scroll]="false"
      [hasBack]="true"
      (back)="back.emit()"
    >
      <div class="search" [class.found]="results()">
        <form class="filter fields" (submit)="$event.preventDefault(); find.emit()">
          <choice-field
            [name]="'GENERAL.FM.object' | translate"
            [title]="'GENERAL.FM.objects' | translate"
            [items]="objects()"
            [value]="filter().objekt_id"
            [none]="filter().objekt_id ? undefined : ('GENERAL.FM.selectobject' | translate)"
            (chosen)="change({ objekt_id: +$event, geb_id: 0 })"
          />
          @if (filter().objekt_id) {
            <choice-field
              [name]="'GENERAL.FM.building' | translate"
              [title]="'GENERAL.FM.selectbuilding' | translate"
              [items]="buildings()"
              [value]="filter().geb_id"
              [none]="noBuilding() | translate"
              (chosen)="change({ geb_id: +$event })"
            />
            @if (onlyUnassigned()) {
              <p>{{ 'REGISTER.onlyunassigned' | translate }}</p>
            }
            <h2>{{ 'GENERAL.GENERAL.name' | translate }}</h2>
            <ion-input
              fill="outline"
              enterkeyhint="search"
              [attr.aria-label]="'GENERAL.GENERAL.name' | translate"
              [value]="filter().name"
              (ionInput)="update({ name: '' + ($event.detail.value ?? '') })"
            />
            <ng-content />
            <!-- without one, Enter in a text field does nothing -->
            <button type="submit" hidden></button>
          }
        </form>
        @if (results(); as found) {
          @let changed = 'REGISTER.changedhere' | translate: { count: found.changed };
          @if (found.rows.length) {
            <div class="results">
              @if (found.changed) {
                <p>{{ changed }}</p>
              }
              <entry-list [rows]="found.rows" (open)="open.emit($event)" />
            </div>
          } @else {
            <div class="empty">
              <h2>{{ found.changed ? changed : ('GENERAL.GENERAL.noentries' | translate) }}</h2>
              @if (onlyUnassigned()) {
                <p>{{ 'REGISTER.nobuilding' | translate }}</p>
              }
            </div>
          }
        }
      </div>
      @if (filter().objekt_id) {
        <ion-toolbar main [class.found]="results()">
          <ion-button class="refine" expand="block" (click)="results.set(undefined)">
            {{ 'REGISTER.refine' | translate }}
          </ion-button>
          <ion-button class="find" expand="block" (click)="find.emit()">
            <ion-icon slot="start" name="search" />
            {{ 'GENERAL.BUTTONS.search' | translate }}
          </ion-button>
        </ion-toolbar>
      }
    </list-frame>
  `,
  styleUrl: './register-search.component.css',
})
export class RegisterSearchComponent<Filter extends RegisterSearch = RegisterSearch> {
  private readonly db = inject(DbService);

  /** Route of the module, and the key of its title. */
  readonly page = input.required<string>();
  readonly titel = input.required<string>();
  readonly objekte = input.required<readonly { id: number; kurzname: string }[]>();
  /** Key of what building 0 means. */
  readonly noBuilding = input('GENERAL.GENERAL.all');
  readonly filter = model.required<Filter>();
  /** What was found; a new object or building empties it. */
  readonly results = model<Found>();

  readonly find = output();
  readonly open = output<EntryRow>();
  readonly back = output();

  protected readonly objects = computed(() =>
    this.objekte().map(({ id, kurzname }) => ({ id, name: kurzname })),
  );
  private readonly gebaeude = resource({
    params: () => this.filter().objekt_id || undefined,
    loader: ({ params }) => getGebaeude(this.db, params),
    defaultValue: [],
  });
  protected readonly buildings = computed(() =>
    this.gebaeude.value().map(({ id, bezeichnung }) => ({ id, name: bezeichnung })),
  );

  /** No building was chosen, and this doesn't mean all of them. */
  protected readonly onlyUnassigned = computed(
    () => !this.filter().geb_id && this.noBuilding() === 'GENERAL.GENERAL.unassigned',
  );

  protected change(values: Partial<RegisterSearch>): void {
    this.update(values);
    this.results.set(undefined);
  }

  protected update(values: Partial<RegisterSearch>): void {
    this.filter.update((filter) => ({ ...filter, ...values }));
  }
}
