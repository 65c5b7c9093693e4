import { Component, input, output } from '@angular/core';
import { IonItem, IonLabel, IonList } from '@ionic/angular';

import type { MenuGroup } from '../../services/modules/module.service';

/** The modules of the user, a section for each group; reports the route of the tapped one. */
@Component({
  selector: 'module-menu',
  imports: [IonItem, IonLabel, IonList],
  // Tracked by the group itself: a menu that was built anew starts with its sections closed.
  template: `
    @for (group of groups(); track group) {
      <details [open]="group.id === opened()" [attr.name]="multiple() ? null : 'modules'">
        <summary>
          <img [src]="group.icon" alt="" width="44" height="44" />
          {{ group.name }}
        </summary>
        <ion-list lines="none">
          @for (item of group.items; track item.link) {
            <ion-item button [detail]="true" (click)="do.emit(item.link)">
              <img slot="start" [src]="group.icon" alt="" width="32" height="32" />
              <ion-label>{{ item.name }}</ion-label>
            </ion-item>
          }
        </ion-list>
      </details>
    }
  `,
  styles: `
    ion-item {
      --padding-start: 22px;
      --inner-padding-end: 22px;
    }
  `,
})
export class ModuleMenuComponent {
  readonly groups = input.required<readonly MenuGroup[]>();
  /** Several sections may be open at the same time. */
  readonly multiple = input(false);
  /** Id of the group that is open at first. */
  readonly opened = input('');
  readonly do = output<string>();
}
