import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonInput, IonTextarea, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { informationCircleOutline, trashOutline } from 'ionicons/icons';

import { DateTimePickerComponent } from '../../components/helpers/datum/datetimepicker.component';
import { NumberFieldDirective } from '../../components/helpers/feld/number-field.directive';
import { ChoiceButtonsComponent } from '../../components/helpers/picker/choice-buttons.component';
import { DbService } from '../../services/db/db.service';
import { pathText } from '../../services/elements/path';
import { saveReadings } from '../../services/meters/meters';
import {
  isSameReading,
  newReading,
  type Reading,
  readingsIn,
  type Refusal,
} from '../../services/meters/readings';
import { ServerMeters } from '../../services/meters/server-meters.service';
import { getlocalDate } from '../../services/tools/dates';
import { log } from '../../services/tools/log';
import { type FieldNumber, isUnclear } from '../../services/tools/numbers';
import { NumbersService } from '../../services/tools/numbers.service';
import { OverlaysService } from '../../services/tools/overlays.service';
import { escapeText } from '../../services/tools/text';
import { UploadRoad } from '../../services/transfer/upload-road.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { SavedMessageComponent } from '../register/saved-message.component';
import type { OpenedMeter } from './en-data';
import { readingRows } from './reading-rows';

addIcons({ informationCircleOutline, trashOutline });

/**
 * The readings of a meter, and a new one. One of a meter on the device is stored there; one of a meter
 * that only the server has is posted at once.
 */
@Component({
  selector: 'meter-reading',
  imports: [
    ChoiceButtonsComponent,
    DateTimePickerComponent,
    IonButton,
    IonIcon,
    IonInput,
    IonTextarea,
    IonToolbar,
    ListFrameComponent,
    NumberFieldDirective,
    SavedMessageComponent,
    TranslatePipe,
  ],
  templateUrl: './meter-reading.component.html',
  styleUrl: './meter-reading.component.css',
})
export class MeterReadingComponent {
  private readonly db = inject(DbService);
  private readonly numbers = inject(NumbersService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly server = inject(ServerMeters);
  private readonly translate = inject(TranslateService);

  readonly opened = input.required<OpenedMeter>();
  readonly back = output();

  protected readonly meter = computed(() => this.opened().meter);
  protected readonly path = computed(() => pathText(this.meter().bezeichnung2));
  /** Nothing when they can't be read. */
  protected readonly verbrauch = linkedSignal(() => readingsIn(this.meter().verbrauch));
  protected readonly rows = computed(() => readingRows(this.verbrauch() ?? []));

  protected readonly ways = [
    { value: 0, label: 'ENERGIE.meterreading' },
    { value: 1, label: 'ENERGIE.metconsumption' },
  ] as const;
  protected readonly readmodus = signal<0 | 1>(0);
  protected readonly ablesungtext = signal<FieldNumber>('');
  protected readonly ablesungdatum = signal(getlocalDate());
  protected readonly bemerkung = signal('');
  protected readonly complete = computed(() => {
    const value = this.ablesungtext();
    return !!this.ablesungdatum() && (isUnclear(value) || Number(value) > 0);
  });
  private readonly saving = signal(false);
  /** The server may have a reading whose answer got lost. */
  private unclear = false;

  private readonly message = viewChild(SavedMessageComponent);

  readonly unsaved = (): boolean => !!this.ablesungtext() || !!this.bemerkung();

  /** What was typed stays until the reading is stored. */
  protected async addablesung(): Promise<void> {
    if (this.saving() || this.road.busy()) return;
    this.saving.set(true);
    try {
      this.message()?.clear();
      const value = {
        name: this.translate.instant(this.ways[this.readmodus()].label),
        value: this.ablesungtext(),
      };
      if (!(await this.numbers.settle([value]))) return;
      this.ablesungtext.set(value.value);
      if (await this.addReading()) this.added();
    } finally {
      this.saving.set(false);
    }
  }

  private async addReading(): Promise<boolean> {
    const again = this.entered();
    if (this.unclear) {
      if (!(await this.sent(() => this.readAnew()))) return false;
      // the date rule would refuse what is stored already
      const isThere = (each: Reading) => !('refused' in again) && isSameReading(each, again);
      if (this.verbrauch()!.some(isThere)) return true;
    }
    const reading = this.entered();
    if ('refused' in reading) {
      await this.tell(reading.refused, `GENERAL.ALERTS.${reading.header}`);
      return false;
    }
    if (this.opened().sent) return this.post(reading);
    const readings = [...this.verbrauch()!, reading];
    return this.overlays.storing(() => this.store(readings, true));
  }

  private entered(): Reading | Refusal {
    const entry = {
      readmodus: this.readmodus(),
      ablesungtext: String(this.ablesungtext()),
      ablesungdatum: this.ablesungdatum(),
      bemerkung: this.bemerkung(),
    };
    return newReading(this.verbrauch()!, entry, this.meter().e_faktor);
  }

  private added(): void {
    this.ablesungdatum.set(getlocalDate());
    this.ablesungtext.set('');
    this.bemerkung.set('');
    this.message()?.show('ENERGIE.readingstored');
  }

  private async store(readings: Reading[], isNew = false): Promise<void> {
    const { id } = this.meter();
    if (!(await saveReadings(this.db, id, JSON.stringify(readings), isNew)))
      throw new Error(this.translate.instant('REGISTER.norecord'));
    this.verbrauch.set(readings);
  }

  private async post(reading: Reading): Promise<boolean> {
    this.unclear = true;
    return this.sent(async () => {
      const posted = await this.server.post(this.meter().id, reading);
      this.unclear = false;
      this.verbrauch.update((readings) => [...readings!, posted]);
    });
  }

  private async readAnew(): Promise<void> {
    const { barcode, id } = this.meter();
    const found = await this.server.find(barcode, id);
    const readings = readingsIn(found?.verbrauch ?? null);
    if (!found || !readings) throw new Error(this.translate.instant('ENERGIE.message3'));
    this.verbrauch.set(readings);
    this.unclear = false;
  }

  /** Waits for the server. False when it didn't answer well, which it tells. */
  private async sent(call: () => Promise<void>): Promise<boolean> {
    this.overlays.dowait();
    try {
      await call();
      return true;
    } catch (error) {
      log('Verbrauch', error);
      await this.overlays.presentAlert(escapeText(error));
      return false;
    } finally {
      this.overlays.stopwait();
    }
  }

  protected async delverbrauch(id: Reading['id']): Promise<void> {
    if (this.road.busy()) return;
    const text = (key: string): string => this.translate.instant(key);
    const yes = text('GENERAL.BUTTONS.delete');
    if (!(await this.overlays.confirm(text('ENERGIE.message11'), undefined, yes))) return;
    // the server's have numbers of their own
    const rest = this.verbrauch()!.filter(
      (reading) => Number(reading.online_id) || String(reading.id) !== String(id),
    );
    await this.overlays.storing(() => this.store(rest));
  }

  protected showBem(text: string): Promise<void> {
    return this.overlays.presentAlert(escapeText(text), this.translate.instant('ENERGIE.remark'));
  }

  private tell(key: string, header: string): Promise<void> {
    return this.overlays.presentAlert(this.translate.instant(key), this.translate.instant(header));
  }
}
