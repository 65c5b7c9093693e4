import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cloudDownloadOutline, speedometerOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { CodeRowComponent } from '../../components/code/code-row.component';
import { Codes } from '../../components/code/codes.service';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { FixedFieldComponent } from '../../components/fields/fixed-field.component';
import { AuswahlfeldhelperComponent } from '../../components/select/auswahlfeldhelper.component';
import { SpezifikationenComponent } from '../../components/spezifikationen/spezifikationen.component';
import { Store } from '../../platform/store';
import { DbService } from '../../services/db/db.service';
import type { SqlValue } from '../../services/db/statements';
import type { Unclear } from '../../services/formats/numbers';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { recordLabel } from '../../services/labels/record-label';
import {
  kindOf,
  type Meter,
  type MeterKind,
  meterName,
  saveMeter,
} from '../../services/meters/meters';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import {
  type OpenForm,
  type UnsavedForm,
  whereIn,
  withoutOpenForms,
} from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { RecordFieldComponent } from '../record/record-field.component';
import { SavedMessageComponent } from '../record/saved-message.component';
import { changes, Saving, withLater } from '../record/saving';
import { FIELDS, type MeterLists, type OpenedMeter } from './en-data';
import { missingIn, placeIn } from './meter-place';
import { MeterPlaceComponent } from './meter-place.component';

addIcons({ cloudDownloadOutline, speedometerOutline });

/** What was entered beside its fields. */
type Entered = Partial<Meter> & { readonly typ: MeterKind };

/** The form of a meter. One that only the server has is shown, and can be taken over. */
@Component({
  selector: 'meter-form',
  imports: [
    AuswahlfeldhelperComponent,
    BarButtonComponent,
    ChoiceFieldComponent,
    CodeRowComponent,
    FixedFieldComponent,
    IonButton,
    IonToolbar,
    ListFrameComponent,
    MeterPlaceComponent,
    RecordFieldComponent,
    SavedMessageComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './meter-form.component.html',
  styleUrl: '../register/record-form.component.css',
  styles: 'code-row { margin-top: 16px }',
})
export class MeterFormComponent {
  protected readonly codes = inject(Codes);
  private readonly db = inject(DbService);
  private readonly printer = inject(LabelPrinter);
  private readonly road = inject(UploadRoad);
  private readonly translate = inject(TranslateService);
  private readonly unfinished = inject(Unfinished);
  protected readonly printing = !!inject(Store).get('printername');

  readonly opened = input.required<OpenedMeter>();
  readonly lists = input.required<MeterLists>();

  readonly read = output<Meter>();
  readonly takeOver = output();
  readonly back = output();

  protected readonly meter = linkedSignal(() => this.opened().meter);
  protected readonly typ = linkedSignal<MeterKind>(() => kindOf(this.opened().meter));
  protected readonly faktor = linkedSignal<SqlValue | Unclear>(() => this.opened().meter.e_faktor);
  /** What the database holds, or what a new one started with. */
  private readonly stored = linkedSignal(() => this.opened().meter);

  protected readonly preview = computed(() => !!this.opened().sent);
  /** Its place and its medium stay as the server has them. */
  protected readonly fixed = computed(() => this.meter().online_id! > 0);
  protected readonly titel = computed(() => {
    if (this.preview()) return 'ENERGIE.preview';
    return this.meter().id ? 'ENERGIE.edit' : 'ENERGIE.add';
  });
  protected readonly missing = computed(() =>
    missingIn(this.meter(), this.typ())
      .map((key) => this.translate.instant(key))
      .join(', '),
  );

  protected readonly media = computed(() =>
    this.lists().kategorien.filter(({ level }) => level === 2),
  );
  protected readonly sources = computed(() => {
    const { tech_id } = this.meter();
    return tech_id ? this.lists().kategorien.filter(({ ref }) => ref === tech_id) : [];
  });
  protected readonly tenant = computed(
    () => this.lists().adressen.find(({ id }) => id === this.meter().adress_id)?.text,
  );

  protected readonly FIELDS = FIELDS;

  readonly message = viewChild(SavedMessageComponent);
  private readonly spezChild = viewChild(SpezifikationenComponent);
  protected readonly saving = new Saving(this.message);

  /** Is there anything that only this form holds? */
  readonly unsaved = (): boolean =>
    !this.preview() && (this.entered() || !!this.spezChild()?.changed());

  /** For the next start, should the system end the app. */
  protected readonly unsavedForm = (): UnsavedForm => {
    const [before, now] = [this.stored(), this.now()];
    const { id, barcode } = now;
    const place = placeIn(now);
    const changed = Object.entries(changes(before, now)).filter(([name]) => !(name in place));
    return {
      ...this.form(),
      name: meterName(now),
      // the code of a new one can be on a label already
      values: { ...Object.fromEntries(changed), ...(!id && { barcode }), typ: this.typ() },
      fields: this.spezChild()!.entered(),
      moved: JSON.stringify(place) !== JSON.stringify(placeIn(before)),
    };
  };

  constructor() {
    effect(() => {
      // one that was taken over can be changed from then on
      if (!this.opened().sent) untracked(() => void this.resume());
    });
  }

  /** What was typed here when the app was ended is there again. */
  private resume(): Promise<void> {
    return this.unfinished.resume(this.form(), [], ({ values, fields, moved, where }) => {
      const { typ, e_faktor = this.faktor(), ...entered } = values as Entered;
      const { tech_id, tech_id2 } = this.meter();
      // it may have gone up since
      if (this.fixed()) this.patch({ ...entered, tech_id, tech_id2 });
      else {
        const place = moved ? placeIn({ ...where, geb_id: where.gebaeude_id }) : {};
        this.patch({ ...entered, ...place });
        this.typ.set(typ);
      }
      this.faktor.set(e_faktor);
      this.spezChild()!.enter(fields);
    });
  }

  private form(): OpenForm {
    const meter = this.meter();
    const where = whereIn(meter);
    return { page: 'EnListePage', kind: 'energie', record_id: meter.id, opened: {}, where };
  }

  /** A place that has yet to be chosen is no entry. */
  private entered(): boolean {
    return JSON.stringify(this.now()) !== JSON.stringify(this.stored());
  }

  private now() {
    return { ...this.meter(), e_faktor: this.faktor() };
  }

  protected patch(values: Partial<Meter>): void {
    this.meter.update((meter) => ({ ...meter, ...values }));
  }

  protected async scan2(): Promise<void> {
    if (this.road.busy()) return;
    const barcode = await this.codes.replace('energie', this.meter());
    if (!barcode) return;
    this.patch({ barcode });
    // a stored meter has it by now, whatever else was entered
    if (this.meter().id) this.stored.update((meter) => ({ ...meter, barcode }));
  }

  protected async print(): Promise<void> {
    if (this.road.busy()) return;
    const meter = { ...this.meter(), bezeichnung: this.meter().e_bezeichnung };
    if (!this.preview()) return this.printer.printRecord('energie', meter);
    return this.printer.print(recordLabel('energie', meter, (key) => this.translate.instant(key)));
  }

  protected async saveElement(): Promise<void> {
    const factor = { name: this.translate.instant('ENERGIE.factor'), value: this.faktor() };
    await this.saving.save({
      numbers: [factor],
      store: () => this.store({ ...this.meter(), e_faktor: String(factor.value ?? '') || '1.00' }),
      says: this.meter().id ? 'ENERGIE.message9' : 'ENERGIE.message8',
    });
  }

  private async store(meter: Meter): Promise<void> {
    const [entered, faktor] = [this.meter(), this.faktor()];
    const id = await saveMeter(this.db, meter, async (target, tx) => {
      await this.spezChild()!.saveSpez(target, tx);
      await tx.query(withoutOpenForms);
    });
    if (!id) throw new Error(this.translate.instant('REGISTER.norecord'));
    this.spezChild()!.saved(id);
    const stored = { ...meter, id };
    this.stored.set(stored);
    this.meter.update((now) => withLater(stored, entered, now));
    if (this.faktor() === faktor) this.faktor.set(meter.e_faktor);
  }
}
