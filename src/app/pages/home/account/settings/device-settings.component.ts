import { Component, computed, effect, inject } from '@angular/core';
import { IonBadge, IonItem, IonRange, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { Store } from '../../../../platform/store';
import { BackgroundService } from '../../../../services/background/background.service';
import { BeaconsService } from '../../../../services/beacons/beacons.service';
import { ConfigurationService } from '../../../../services/state/configuration.service';
import { ToolsService } from '../../../../services/state/tools.service';

/** What the user sets for this device, whoever is signed in. */
@Component({
  selector: 'device-settings',
  imports: [IonBadge, IonItem, IonRange, IonToggle, TranslatePipe],
  template: `
    @if (tools.isIOS() && beacons.BeaconsArray().length) {
      <ion-item>
        <ion-toggle
          [checked]="beacons.useMonitoring()"
          (ionChange)="monstatus($event.detail.checked)"
        >
          {{ 'HOME.ACCOUNT.beaconsmonitoring' | translate }}
        </ion-toggle>
      </ion-item>
    }
    <ion-item>
      <ion-toggle
        [checked]="background.getStatus()"
        (ionChange)="background.enablingbg($event.detail.checked)"
      >
        {{ 'HOME.ACCOUNT.taskinbg' | translate }}
      </ion-toggle>
    </ion-item>
    @if (systemuserfid() && !tools.isIOS()) {
      <ion-item>
        <ion-toggle
          [checked]="store.get('userfid') === '1'"
          (ionChange)="store.set('userfid', $event.detail.checked ? '1' : '0')"
        >
          {{ 'HOME.ACCOUNT.rfid' | translate }}
        </ion-toggle>
      </ion-item>
    }
    <ion-item>
      <div class="quality">
        <div>
          {{ 'HOME.ACCOUNT.imageresolution' | translate }}
          <ion-badge color="dark">{{ tools.bilderauflosung() }}%</ion-badge>
        </div>
        <!-- the slider reads its name only once, and the language can change -->
        @for (name of ['HOME.ACCOUNT.imageresolution' | translate]; track name) {
          <ion-range
            [attr.aria-label]="name"
            [min]="20"
            [max]="100"
            [step]="10"
            [snaps]="true"
            [value]="tools.bilderauflosung()"
            (ionInput)="bilderauflosungstatus(+$event.detail.value)"
          >
            <span slot="start">20%</span>
            <span slot="end">100%</span>
          </ion-range>
        }
      </div>
    </ion-item>
  `,
  styleUrl: './rows.css',
  styles: `
    .quality {
      flex: 1;
      padding-top: 12px;
    }
    .quality > div {
      display: flex;
      align-items: center;
      justify-content: space-between;
    }
    ion-range {
      --height: var(--touch);
    }
    ion-range span {
      font-size: 0.9375rem;
    }
    ion-badge {
      padding: 6px 10px;
      font-size: 1rem;
    }
  `,
})
export class DeviceSettingsComponent {
  private readonly configuration = inject(ConfigurationService);
  protected readonly background = inject(BackgroundService);
  protected readonly beacons = inject(BeaconsService);
  protected readonly store = inject(Store);
  protected readonly tools = inject(ToolsService);

  /** The account offers the RFID reader. */
  protected readonly systemuserfid = computed(
    () => Number(this.configuration.getConfvalue('systemuserfid')) === 1,
  );

  constructor() {
    // The reader must not stay on where nobody could switch it off.
    effect(() => {
      const known = this.tools.config().length > 0;
      if (known && !this.systemuserfid()) void this.store.set('userfid', '0');
    });
  }

  protected monstatus(on: boolean): void {
    this.beacons.useMonitoring.set(on);
    void this.store.set('useMonitoring', on ? '1' : '0');
  }

  /** The next photo is taken with it. */
  protected bilderauflosungstatus(percent: number): void {
    this.tools.bilderauflosung.set(percent);
    void this.store.set('bilderauflosung', String(percent));
  }
}
