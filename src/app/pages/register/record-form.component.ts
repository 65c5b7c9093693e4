import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  type OnInit,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { imagesOutline } from 'ionicons/icons';

import { DialogService } from '../../components/dialog/dialog.service';
import { CodeRowComponent } from '../../components/helpers/code/code-row.component';
import { CategoryPickerComponent } from '../../components/helpers/picker/category-picker.component';
import { type Category, regisCode } from '../../components/helpers/picker/category-tree';
import { NOWHERE, PLACE_LEVELS, PLACE_TEXTS } from '../../components/helpers/picker/place';
import { PlacePickerComponent } from '../../components/helpers/picker/place-picker.component';
import { SpezifikationenComponent } from '../../components/helpers/spezifikationen/spezifikationen.component';
import { CameraPage } from '../../components/modals/camera/camera.page';
import { Store } from '../../platform/store';
import { Codes } from '../../services/codes/codes.service';
import { setChanged } from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import type { SqlValue } from '../../services/db/statements';
import { PLACES } from '../../services/elements/kinds';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { type LockKind, Locks } from '../../services/server/locks';
import { ConfigurationService } from '../../services/tools/configuration.service';
import { log } from '../../services/tools/log';
import { NumbersService } from '../../services/tools/numbers.service';
import { OverlaysService } from '../../services/tools/overlays.service';
import { escapeText } from '../../services/tools/text';
import { BarButtonComponent } from '../../components/helpers/bar/bar-button.component';
import { RecordActivitiesComponent } from './links/record-activities.component';
import { RecordLinksComponent } from './links/record-links.component';
import { ListFrameComponent } from './list-frame.component';
import {
  categoryOfName,
  type Classification,
  NO_RECORD,
  type Opened,
  rowOf,
  storeRecord,
  withoutZeros,
} from './record-data';
import { RecordFieldComponent } from './record-field.component';
import type { FormRecord, RecordKind } from './record-kind';

addIcons({ imagesOutline });

const MESSAGE_TIME = 3000;

/** What forms offer for choice; a page reads it once. */
export interface RegisterLists {
  readonly objekte: readonly { id: number; kurzname: string }[];
  readonly kategorien: readonly Category[];
  /** By the column of the field that offers them. */
  readonly choices?: Readonly<Record<string, readonly { id: number; name: string }[]>>;
}

/** The form of one record of any kind. It stores the record itself and stays open on it. */
@Component({
  selector: 'record-form',
  imports: [
    BarButtonComponent,
    CategoryPickerComponent,
    CodeRowComponent,
    IonButton,
    IonToolbar,
    ListFrameComponent,
    PlacePickerComponent,
    RecordActivitiesComponent,
    RecordFieldComponent,
    RecordLinksComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './record-form.component.html',
  styleUrl: './record-form.component.css',
})
export class RecordFormComponent implements OnInit {
  protected readonly codes = inject(Codes);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly locks = inject(Locks);
  private readonly numbers = inject(NumbersService);
  private readonly overlays = inject(OverlaysService);
  private readonly printer = inject(LabelPrinter);
  private readonly translate = inject(TranslateService);

  /** Route of the module. */
  readonly page = input.required<string>();
  readonly kind = input.required<RecordKind>();
  readonly opened = input.required<Opened>();
  readonly lists = input.required<RegisterLists>();
  /** Somebody else works on the record: it can't be saved. */
  readonly inUse = input(false);
  readonly covered = input(false);

  readonly saved = output<Opened>();
  /** Something of the record was stored: lists read it again. */
  readonly changed = output();
  readonly back = output();

  readonly record = signal(NO_RECORD);
  readonly place = signal(NOWHERE);
  /** What the database holds of it, or what a new record started with. */
  private stored: Record<string, SqlValue> = {};
  protected readonly speichernmeldung = signal('');
  protected readonly saving = signal(false);

  protected readonly printing = !!inject(Store).get('printername');
  protected readonly regis =
    Number.parseInt(inject(ConfigurationService).getConfvalue('regisaktiv')) === 1;
  private readonly places = viewChild.required(PlacePickerComponent);
  private readonly spezChild = viewChild.required(SpezifikationenComponent);

  /** The server has it: then its place, category and name stay. */
  protected readonly known = computed(() => this.record().online_id > 0);
  protected readonly levels = computed(() => {
    const own = this.kind().place;
    // a room is chosen by way of its floor
    return PLACE_LEVELS.filter((level) => own[level] ?? (level === 'etage_id' && own.raum_id));
  });
  protected readonly fields = computed(() =>
    this.kind().fields.filter(({ input }) => input !== 'read' || this.known()),
  );
  private readonly category = computed(() =>
    this.lists().kategorien.find(({ id }) => id === this.record().tech_id),
  );
  protected readonly spezliste = computed(
    () => this.category()?.[this.kind().categoryFields] ?? '',
  );
  /** Names of what has to be entered before the record can be saved. */
  protected readonly missing = computed(() => {
    const { name, fields, placeRequired } = this.kind();
    const record = this.record();
    const keys = placeRequired
      .filter((level) => !this.place()[level])
      .map((level) => PLACE_TEXTS[level][0]);
    if (!record.tech_id) keys.push('GENERAL.GENERAL.category2');
    if (!record[name]) keys.push(fields.find(({ column }) => column === name)!.label);
    return keys.map((key) => this.text(key)).join(', ');
  });
  protected readonly buttonname = computed(() => {
    const { addButton, saveButton } = this.kind().texts;
    const keys = this.record().id ? saveButton : addButton;
    return keys.map((key) => this.text(key)).join(' ');
  });

  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  ngOnInit(): void {
    const { record, place } = this.opened();
    // older records hold the word in place of a code
    const barcode = record.barcode === 'undefined' ? '' : record.barcode;
    this.record.set({ ...record, barcode: barcode || this.codes.newCode() });
    this.place.set(place);
    this.stored = this.row();
  }

  /** After a building or floor was made. */
  reloadPlaces(): void {
    this.places().reload();
  }

  /** Is there anything that only this form holds? */
  readonly unsaved = (): boolean => {
    const changed = JSON.stringify(this.row()) !== JSON.stringify(this.stored);
    return changed || this.spezChild().changed();
  };

  protected patch(values: Partial<FormRecord>): void {
    this.record.update((record) => ({ ...record, ...values }) as FormRecord);
  }

  protected set(column: string, value: FormRecord[string]): void {
    this.patch({ [column]: value });
  }

  /** A new record takes over how the one with the chosen name is classified. */
  protected async adopt(column: string, text: string): Promise<void> {
    const { name, nameBringsCategory } = this.kind();
    if (this.record().id || column !== name || !nameBringsCategory) return;
    const found = await categoryOfName(this.db, this.kind(), text);
    if (found?.tech_id && this.record()[name] === text) this.classify(found);
  }

  /** A REGIS code that the account doesn't use any more stays as it is. */
  protected classify({ tech_id, regisfacid }: Classification): void {
    this.patch(this.regis ? { tech_id, regisfacid } : { tech_id });
  }

  protected async saveElement(): Promise<void> {
    const { texts, element } = this.kind();
    const isNew = !this.record().id;
    this.speichernmeldung.set('');
    if (!(await this.settleNumbers())) return;
    this.saving.set(true);
    this.overlays.dowait();
    try {
      if (this.regis && this.kind().regis)
        this.patch({ regisfacid: regisCode(this.category(), this.record().regisfacid) });
      const opened = { record: this.record(), place: this.place() };
      const id = await storeRecord(this.db, this.kind(), opened, (target, tx) =>
        this.spezChild().saveSpez(target, tx),
      );
      if (!id) throw new Error(this.text('REGISTER.norecord'));
      // What was typed into a number field may not be the number that was stored.
      this.record.set(withoutZeros(this.kind(), { ...this.record(), ...this.row(), id }));
      this.stored = this.row();
      this.saved.emit({ record: this.record(), place: this.place() });
      this.changed.emit();
      this.timerMeldung(isNew ? texts.created : texts.updated);
    } catch (error) {
      await this.tell('GENERAL.ALERTS.nosave', error);
      return;
    } finally {
      this.overlays.stopwait();
      this.saving.set(false);
    }
    const { lock } = PLACES[element] as { lock?: LockKind };
    // on the server, an id of this device could only be somebody else's
    if (!this.known() || !lock || !texts.lockFailed) return;
    this.locks
      .IdsSperren(lock, [this.record().id], 1)
      .catch((error) => this.tell(texts.lockFailed!, error));
  }

  protected async photoModal(): Promise<void> {
    const { id, online_id } = this.record();
    const closed = await this.dialogs.openDialog(CameraPage, {
      pfad: PLACES[this.kind().element].bilder[0],
      id,
      onlineid: online_id,
      objekt_id: this.place().objekt_id,
      changed: async () => {
        await this.db.querybatch([setChanged(this.kind().code, id)]);
        this.changed.emit();
      },
    });
    if (closed) this.patch(closed);
  }

  protected async scan2(): Promise<void> {
    const barcode = await this.codes.replace(this.kind().code, this.record());
    if (!barcode) return;
    this.patch({ barcode });
    if (!this.record().id) return;
    this.stored['barcode'] = barcode;
    this.changed.emit();
  }

  protected async printButton(): Promise<void> {
    const record = { ...this.record(), ...this.row() };
    const spez = this.spezChild().spez();
    await this.printer.printRecord(this.kind().code, record, { spez, marks: !this.inUse() });
  }

  private async settleNumbers(): Promise<boolean> {
    const record = this.record();
    const own = this.kind().fields.map(({ column, label }) => ({
      column,
      name: this.text(label),
      value: record[column],
    }));
    if (!(await this.numbers.settle([...own, ...this.spezChild().spez()]))) return false;
    this.patch(Object.fromEntries(own.map(({ column, value }) => [column, value])));
    return true;
  }

  private row(): Record<string, SqlValue> {
    return rowOf(this.kind(), { record: this.record(), place: this.place() });
  }

  private timerMeldung(key: string): void {
    clearTimeout(this.timer);
    this.speichernmeldung.set(key);
    this.timer = setTimeout(() => this.speichernmeldung.set(''), MESSAGE_TIME);
  }

  private async tell(key: string, error: unknown): Promise<void> {
    log(key, error);
    const reason = escapeText(error instanceof Error ? error.message : error);
    await this.overlays.presentAlert(
      `${this.text(key)}: ${reason}`,
      this.text('GENERAL.ALERTS.attention'),
    );
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
