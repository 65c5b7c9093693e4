import { Component, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { home } from 'ionicons/icons';

addIcons({ home });

/** The way from a module to the menu, at the start of the page's title bar. */
@Component({
  selector: 'home-button',
  imports: [IonButton, IonButtons, IonIcon, TranslatePipe],
  template: `
    <ion-buttons>
      <ion-button [attr.aria-label]="'HOME.TABS.tab1' | translate" (click)="gohome()">
        <ion-icon slot="icon-only" name="home" />
      </ion-button>
    </ion-buttons>
  `,
})
export class HomeButtonComponent {
  private readonly router = inject(Router);

  /** What the page has to end before it is left, such as its event channels. */
  readonly leave = input<() => unknown>(() => undefined);

  protected async gohome(): Promise<void> {
    await this.leave()();
    await this.router.navigateByUrl('home', { replaceUrl: true });
  }
}
