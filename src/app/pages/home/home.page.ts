import { Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import {
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardTitle,
  IonContent,
  type ViewWillEnter,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { ModulesComponent } from '../../components/modules/modules.component';
import { LanguageService } from '../../services/language/language.service';
import { log } from '../../services/log';
import { ParametersService } from '../../services/state/parameters.service';
import { ToolsService } from '../../services/state/tools.service';
import { UnfinishedNoticeComponent } from './unfinished-notice.component';

@Component({
  selector: 'app-home',
  imports: [
    IonCard,
    IonCardContent,
    IonCardHeader,
    IonCardTitle,
    IonContent,
    ModulesComponent,
    TranslatePipe,
    UnfinishedNoticeComponent,
  ],
  template: `
    <ion-content>
      <div class="column ion-padding">
        <div id="divlogo">
          <img src="assets/imgs/logo.png" alt="" width="72" height="72" />
          <h1>Tarvo</h1>
        </div>
        @let update = tools.update();
        @if (update && tools.eingelogt()) {
          <ion-card class="notice">
            <ion-card-header>
              <ion-card-title>{{ 'HOME.text1' | translate }}</ion-card-title>
            </ion-card-header>
            <ion-card-content>
              {{ (update === 'needed' ? 'HOME.text2' : 'HOME.text3') | translate }}
            </ion-card-content>
          </ion-card>
        }
        @if (update !== 'needed') {
          <unfinished-notice [refresh]="refresh()" />
          <modules-block
            [eingelogt]="tools.eingelogt()"
            [lang]="lang()"
            [refresh]="refresh()"
            (do)="loadpage($event)"
          />
        }
      </div>
    </ion-content>
  `,
  styles: `
    #divlogo {
      display: flex;
      align-items: center;
      justify-content: center;
      gap: 16px;
      margin: 24px 0 32px;
    }

    h1 {
      margin: 0;
      font-size: 2.25rem;
      font-weight: 700;
      letter-spacing: -0.02em;
    }

    ion-card {
      margin: 0 0 12px;
    }

    @media (max-height: 480px) {
      #divlogo {
        margin: 0 0 16px;
      }
    }
  `,
})
export class HomePage implements ViewWillEnter {
  private readonly router = inject(Router);
  private readonly navParams = inject(ParametersService);
  protected readonly tools = inject(ToolsService);

  protected readonly lang = inject(LanguageService).selected;
  /** Turns over at each visit, so that the menu follows what changed in the meantime. */
  protected readonly refresh = signal(true);

  ionViewWillEnter(): void {
    this.refresh.update((value) => !value);
  }

  protected async loadpage(route: string): Promise<void> {
    log('page', route);
    // What an earlier page handed over must not filter the list that opens now.
    await this.navParams.ParamsReset();
    await this.router.navigateByUrl(route, { replaceUrl: true });
  }
}
