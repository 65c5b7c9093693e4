import { Component, inject, input } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';

import { LanguageService } from '../app/services/language/language.service';

/** Around every page of the gallery: its title, the way back and the language switch. */
@Component({
  selector: 'gallery-frame',
  imports: [IonBackButton, IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-back-button defaultHref="/" />
        </ion-buttons>
        <ion-title>{{ titel() }}</ion-title>
        <ion-buttons slot="end">
          <ion-button (click)="switchLanguage()">{{ language.selected() }}</ion-button>
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content class="ion-padding">
      <div class="column"><ng-content /></div>
    </ion-content>
  `,
  styles: ':host { display: contents }',
})
export class GalleryFrameComponent {
  readonly titel = input.required<string>();

  protected readonly language = inject(LanguageService);

  protected switchLanguage(): void {
    void this.language.setLanguage(this.language.selected() === 'de' ? 'en' : 'de');
  }
}
