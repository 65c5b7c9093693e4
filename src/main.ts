import { Component, provideZonelessChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp, IonRouterOutlet, provideIonicAngular } from '@ionic/angular';
import { provideRouter } from '@angular/router';
import { qb } from './app/services/db/statements';
@Component({
  selector: 'app-root',
  imports: [IonApp, IonRouterOutlet],
  template: '<ion-app><ion-router-outlet /></ion-app>',
})
class AppComponent {
  q = qb.selectFrom('vrk_objekte').select('id').compile().sql;
}
bootstrapApplication(AppComponent, {
  providers: [
    provideZonelessChangeDetection(),
    provideRouter([]),
    provideIonicAngular({ useSetInputAPI: true }),
  ],
}).catch(console.error);
