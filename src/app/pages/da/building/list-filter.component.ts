import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { ObjectChoiceComponent } from '../object-choice.component';
import { BuildingList } from './building-list.service';

/** The choices above or beside a list of what is in one building. */
@Component({
  selector: 'list-filter',
  imports: [ChoiceFieldComponent, ObjectChoiceComponent, TranslatePipe],
  template: `
    @let where = list.where();
    <object-choice
      [objekte]="list.objekte() ?? []"
      [currentObjektId]="where.objekt_id"
      (chosen)="list.chooseObjekt($event)"
    >
      @if (where.objekt_id) {
        <choice-field
          [name]="'GENERAL.FM.building' | translate"
          [title]="'GENERAL.FM.buildings' | translate"
          [items]="list.gebaeude()"
          [value]="where.geb_id"
          [none]="nowhere() || 'GENERAL.GENERAL.noselection' | translate"
          (chosen)="list.chooseGebaeude(+$event || none())"
        />
      }
      @if (where.geb_id) {
        <choice-field
          [name]="'GENERAL.FM.floor' | translate"
          [title]="'GENERAL.FM.floors' | translate"
          [items]="list.elemente()?.etagen ?? []"
          [value]="list.filter().etage_id"
          [none]="'GENERAL.GENERAL.all' | translate"
          (chosen)="list.narrow({ etage_id: +$event })"
        />
      }
      @if (where.geb_id || (where.objekt_id && nowhere())) {
        <choice-field
          [name]="'GENERAL.GENERAL.category' | translate"
          [title]="'GENERAL.GENERAL.categories' | translate"
          [items]="list.kategorien()"
          [value]="list.filter().tech_id"
          [none]="'GENERAL.GENERAL.all' | translate"
          (chosen)="list.narrow({ tech_id: +$event })"
        />
      }
    </object-choice>
  `,
})
export class ListFilterComponent {
  /** Key of what stands for no building, where the list shows what is in none. */
  readonly nowhere = input('');

  protected readonly list = inject(BuildingList);
  /** To be in none is a choice only where there is another one, and something to be seen then. */
  protected readonly none = computed(() =>
    this.nowhere() && this.list.gebaeude().length ? 0 : undefined,
  );
}
