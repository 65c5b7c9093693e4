import { Component, effect, input, output, viewChild } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkbox, checkmark, squareOutline } from 'ionicons/icons';

import { isCode } from '../../services/formats/text';
import type { Id, ListRow } from '../../services/lists/search';
import { VirtualForDirective } from '../virtual-list/virtual-for.directive';
import { VirtualListComponent } from '../virtual-list/virtual-list.component';

addIcons({ checkbox, checkmark, squareOutline });

/** The body of every dialog that offers a long list. It starts anew whenever its rows change. */
@Component({
  selector: 'such-liste',
  imports: [IonIcon, TranslatePipe, VirtualForDirective, VirtualListComponent],
  templateUrl: './such-liste.component.html',
  styleUrl: './such-liste.component.css',
})
export class SuchListeComponent {
  readonly rows = input.required<readonly ListRow[]>();
  /** Id of the row with the check mark. */
  readonly marked = input<Id>();
  /** Gives every row a check box: several can be chosen. */
  readonly ticked = input<ReadonlySet<Id>>();

  readonly choose = output<ListRow>();

  protected readonly isCode = isCode;
  private readonly list = viewChild(VirtualListComponent);

  constructor() {
    effect(() => {
      this.rows();
      this.list()?.toTop();
    });
  }

  protected isChosen({ id }: ListRow): boolean {
    return this.ticked()?.has(id) ?? id === this.marked();
  }
}
