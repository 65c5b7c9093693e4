import { Component, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import type { Choice } from '../../services/lists/search';
import { ModuleService } from '../../services/modules/module.service';

/**
 * The object that a page of data collection works on, and what to do while there is none. Further
 * fields of the page stand below it.
 */
@Component({
  selector: 'object-choice',
  imports: [ChoiceFieldComponent, TranslatePipe],
  template: `
    @if (objekte().length) {
      <div class="fields">
        <choice-field
          [name]="'GENERAL.FM.object' | translate"
          [title]="'GENERAL.FM.objects' | translate"
          [items]="objekte()"
          [value]="currentObjektId()"
          [none]="'GENERAL.GENERAL.noselection' | translate"
          (chosen)="chosen.emit(+$event)"
        />
        <ng-content />
      </div>
      @if (!currentObjektId()) {
        <div class="empty">
          <h2>{{ 'GENERAL.FM.pleaseselectobject' | translate }}</h2>
        </div>
      }
    } @else {
      <div class="empty">
        <h2>{{ 'DA.OBJECTS.none' | translate }}</h2>
        <p>{{ modules.hintTo('da_objekte', 'DA.OBJECTS.nonehere') }}</p>
      </div>
    }
  `,
})
export class ObjectChoiceComponent {
  protected readonly modules = inject(ModuleService);

  /** Those that are out for data collection. */
  readonly objekte = input.required<readonly Choice[]>();
  readonly currentObjektId = input.required<number>();

  readonly chosen = output<number>();
}
