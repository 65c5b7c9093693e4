import {
  Component,
  computed,
  inject,
  input,
  type OnInit,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonInput, IonTextarea, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { informationCircleOutline, trashOutline } from 'ionicons/icons';

import { DateTimePickerComponent } from '../../components/datum/datetimepicker.component';
import { ChoiceButtonsComponent } from '../../components/fields/choice-buttons.component';
import { NumberFieldDirective } from '../../components/fields/number-field.directive';
import { pathText } from '../../services/elements/path';
import { getlocalDate } from '../../services/formats/dates';
import { type FieldNumber, isUnclear } from '../../services/formats/numbers';
import { escapeText } from '../../services/formats/text';
import { meterName } from '../../services/meters/meters';
import { readingText } from '../../services/meters/reading-text';
import {
  contradictions,
  lastDate,
  type Reading,
  type ReadingEntry,
} from '../../services/meters/readings';
import { OverlaysService } from '../../services/screen/overlays.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import {
  type LeftForm,
  type OpenForm,
  type UnsavedForm,
  whereIn,
} from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { SavedMessageComponent } from '../record/saved-message.component';
import { Saving } from '../record/saving';
import type { OpenedMeter } from './en-data';
import { MeterReadings } from './meter-readings';
import { readingRows } from './reading-rows';

addIcons({ informationCircleOutline, trashOutline });

/** What its fields hold. */
type Typed = Omit<ReadingEntry, 'ablesungtext'> & { readonly ablesungtext: FieldNumber };

/** The card with the readings of a meter, and a new one. */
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
export class MeterReadingComponent implements OnInit {
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly translate = inject(TranslateService);
  private readonly unfinished = inject(Unfinished);

  readonly opened = input.required<OpenedMeter>();
  readonly back = output();

  protected readonly meter = computed(() => this.opened().meter);
  protected readonly path = computed(() => pathText(this.meter().bezeichnung2));
  private readonly readings = new MeterReadings(this.opened);
  /** Nothing when they can't be read. */
  protected readonly verbrauch = this.readings.verbrauch;
  protected readonly rows = computed(() => readingRows(this.verbrauch() ?? []));
  /** What keeps the meter here, as its last upload has shown. */
  protected readonly refused = computed(() =>
    contradictions(this.verbrauch() ?? []).map(([own, other]) => ({
      id: own.id,
      own: readingText(this.translate, own),
      where: Number(other.online_id) ? 'ENERGIE.onserver' : 'ENERGIE.onthisdevice',
      other: readingText(this.translate, other),
    })),
  );

  protected readonly ways = [
    { value: 0, label: 'ENERGIE.meterreading' },
    { value: 1, label: 'ENERGIE.metconsumption' },
  ] as const;
  protected readonly readmodus = signal<0 | 1>(0);
  protected readonly ablesungtext = signal<FieldNumber>('');
  protected readonly ablesungdatum = signal(getlocalDate());
  protected readonly bemerkung = signal('');
  /** A consumption counts from the last reading that its writer knew. */
  private since?: string;
  protected readonly complete = computed(() => {
    const value = this.ablesungtext();
    return !!this.ablesungdatum() && (isUnclear(value) || Number(value) > 0);
  });

  private readonly message = viewChild(SavedMessageComponent);
  private readonly saving = new Saving(this.message);

  readonly unsaved = (): boolean => !!this.ablesungtext() || !!this.bemerkung();

  /** For the next start, should the system end the app. */
  protected readonly unsavedForm = (): UnsavedForm => ({
    ...this.form(),
    name: meterName(this.meter()) || this.path(),
    values: this.typed(),
  });

  ngOnInit(): void {
    // without its readings the card takes no other one
    if (!this.verbrauch()) return;
    const typed = ({ values }: LeftForm) => values as Typed;
    void this.unfinished.resume(
      this.form(),
      [],
      (left) => this.enter(typed(left)),
      (left) => this.isThere(typed(left)),
    );
  }

  private isThere(typed: Typed): boolean {
    const ablesungtext = Number(typed.ablesungtext);
    return ablesungtext > 0 && this.readings.has({ ...typed, ablesungtext });
  }

  /** One that only the server has is found there again. */
  private form(): OpenForm {
    const { sent } = this.opened();
    const { id, barcode } = this.meter();
    return {
      page: 'EnListePage',
      kind: 'energie',
      part: 'reading',
      record_id: sent ? 0 : id,
      opened: sent ? { id, barcode } : {},
      where: whereIn(this.meter()),
    };
  }

  private typed(): Typed {
    return {
      readmodus: this.readmodus(),
      ablesungtext: this.ablesungtext(),
      ablesungdatum: this.ablesungdatum(),
      bemerkung: this.bemerkung(),
      since: this.since,
    };
  }

  private enter({ readmodus, ablesungtext, ablesungdatum, bemerkung, since }: Typed): void {
    this.readmodus.set(readmodus);
    this.ablesungtext.set(ablesungtext);
    this.ablesungdatum.set(ablesungdatum);
    this.bemerkung.set(bemerkung);
    this.since = since;
    this.readings.resumed();
  }

  protected type(text: FieldNumber): void {
    this.ablesungtext.set(text);
    this.since = lastDate(this.verbrauch() ?? []);
  }

  /** What was typed stays until the reading is stored. */
  protected async addablesung(): Promise<void> {
    const value = {
      name: this.translate.instant(this.ways[this.readmodus()].label),
      value: this.ablesungtext(),
    };
    const entered = { numbers: [value], says: 'ENERGIE.readingstored' };
    // the app may be ended while the server takes its time
    if (this.opened().sent) await this.unfinished.store();
    await this.saving.run(entered, async () => {
      this.ablesungtext.set(value.value);
      const stored = await this.readings.add({
        ...this.typed(),
        ablesungtext: String(value.value),
      });
      // before what is left is stored again
      if (stored) this.clear();
      return stored;
    });
  }

  private clear(): void {
    this.ablesungdatum.set(getlocalDate());
    this.ablesungtext.set('');
    this.bemerkung.set('');
  }

  protected async delverbrauch(id: Reading['id']): Promise<void> {
    if (this.road.busy()) return;
    if (!(await this.overlays.confirm(this.translate.instant('ENERGIE.message11')))) return;
    await this.readings.delete(id);
  }

  protected showBem(text: string): Promise<void> {
    return this.overlays.presentAlert(escapeText(text), this.translate.instant('ENERGIE.remark'));
  }
}
