import { Component, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { IonItem, IonLabel, IonList, IonRouterLink } from '@ionic/angular';

import { GalleryFrameComponent } from './gallery-frame.component';

@Component({
  selector: 'gallery-list',
  imports: [GalleryFrameComponent, IonItem, IonLabel, IonList, IonRouterLink, RouterLink],
  template: `
    <gallery-frame titel="Shared parts">
      <ion-list>
        @for (part of parts; track part.path) {
          <ion-item [routerLink]="part.path">
            <ion-label>{{ part.title }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </gallery-frame>
  `,
})
export class GalleryPage {
  protected readonly parts = inject(Router).config.filter(({ title }) => title);
}
