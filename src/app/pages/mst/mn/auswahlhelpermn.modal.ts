import { Component, computed, inject, input, linkedSignal, resource, signal } from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { PlaceSelectComponent } from '../../../components/places/place-select.component';
import { DbService } from '../../../services/db/db.service';
import { type AnyPlace, PLACES } from '../../../services/elements/kinds';
import { getAnlagen, getGebaeude, getRaume } from '../../../services/places/groups';
import type { MeasureInfo } from '../../../services/state/parameters.service';
import { SharedService } from '../../../services/state/shared.service';
import { KindFieldComponent } from '../../record/kind-field.component';
import { below } from '../auswahlhelper/element-choice';
import { measureCategories } from './mn-data';

const KINDS = [PLACES.objekte, PLACES.raeume, PLACES.anlagen];
/** The level of the categories that measures have. */
const LAST_LEVEL = 3;

/**
 * What a new standard measure is for: a category on an object, a room or an installation. Closes
 * with what the form of measures starts with, or with nothing when the user went back.
 */
@Component({
  selector: 'page-auswahlhelpermn',
  imports: [
    ChoiceFieldComponent,
    DialogFrameComponent,
    IonButton,
    IonToolbar,
    KindFieldComponent,
    PlaceSelectComponent,
    TranslatePipe,
  ],
  templateUrl: './auswahlhelpermn.modal.html',
})
export class AuswahlhelpermnModal {
  readonly dialog = inject<DialogRef<MeasureInfo>>(DialogRef);
  private readonly db = inject(DbService);
  protected readonly shared = inject(SharedService);

  readonly farbe = input('dark');

  protected readonly kinds = KINDS;
  protected readonly kind = signal<AnyPlace | undefined>(undefined);
  protected readonly typ = computed(() => this.kind()?.mst);

  protected readonly objekte = computed(() =>
    this.shared.objekte().map(({ id, kurzname }) => ({ id, name: kurzname ?? '' })),
  );
  protected readonly objekt_id = signal(0);
  private readonly begun = computed(() => [this.kind(), this.objekt_id()]);

  protected readonly geb_id = below(this.begun);
  protected readonly gebaeude = resource({
    params: () => (this.typ() === 'Raum' && this.objekt_id()) || undefined,
    loader: async ({ params }) =>
      (await getGebaeude(this.db, params)).map(({ id, bezeichnung }) => ({
        id,
        name: bezeichnung,
      })),
    defaultValue: [],
  });

  /** The room or the installation. */
  protected readonly place = below(() => [this.begun(), this.geb_id()]);
  protected readonly places = resource({
    params: () => {
      if (this.typ() === 'Raum') return this.geb_id() ? { geb_id: this.geb_id() } : undefined;
      const objekt_id = this.typ() === 'Anlage' && this.objekt_id();
      return objekt_id ? { objekt_id } : undefined;
    },
    loader: ({ params }) =>
      params.geb_id
        ? getRaume(this.db, params.geb_id)
        : getAnlagen(this.db, params.objekt_id!, { uncategorised: true }),
  });

  private readonly categories = resource({
    loader: () => measureCategories(this.db),
    defaultValue: [],
  });
  /** The chosen categories, from the first level downwards. */
  private readonly path = linkedSignal<unknown, readonly number[]>({
    source: this.begun,
    computation: () => [],
  });
  protected readonly levels = computed(() => {
    const path = this.path();
    return [0, ...path].slice(0, LAST_LEVEL).map((above, i) => ({
      level: i + 1,
      chosen: path.at(i) ?? 0,
      items: this.categories
        .value()
        .filter(({ level, ref }) => level === i + 1 && (!i || ref === above)),
    }));
  });

  /** The category, the room or the installation; 0 before the last step. */
  protected readonly target = computed(() =>
    this.typ() === 'Objekt' ? (this.path().at(LAST_LEVEL - 1) ?? 0) : this.place(),
  );

  /** A new choice clears what lies below it. */
  protected changeKat(level: number, id: number): void {
    this.path.update((path) => [...path.slice(0, level - 1), ...(id ? [id] : [])]);
  }

  protected closeModal(): void {
    const selectedItem = this.target();
    const typ = this.typ();
    if (!selectedItem || !typ) return;
    this.dialog.close({
      mid: 0,
      catid: typ === 'Objekt' ? selectedItem : 0,
      selectedObjekt_id: this.objekt_id(),
      reftyp: 'Standart',
      refid: 0,
      komp: 0,
      questid: 0,
      selectedItem,
      typ,
    });
  }
}
