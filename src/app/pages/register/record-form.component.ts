import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  type OnInit,
  output,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { Codes } from '../../components/code/codes.service';
import { CategoryPickerComponent } from '../../components/places/category-picker.component';
import { regisCode } from '../../components/places/category-tree';
import { PlacePickerComponent } from '../../components/places/place-picker.component';
import { SpezifikationenComponent } from '../../components/spezifikationen/spezifikationen.component';
import { Store } from '../../platform/store';
import { ownCode } from '../../services/codes/stored-codes';
import { DbService } from '../../services/db/db.service';
import { PLACES } from '../../services/elements/kinds';
import { anyUnclear } from '../../services/formats/numbers';
import { NumbersService } from '../../services/formats/numbers.service';
import { escapeText } from '../../services/formats/text';
import { log } from '../../services/log';
import {
  COLUMN_OF_LEVEL,
  movedTo,
  PLACE_LEVELS,
  type PlaceLevel,
  placeOf,
} from '../../services/places/place';
import { ChangeMarks } from '../../services/places/register/change-marks.service';
import { NewIds } from '../../services/places/sync/new-ids.service';
import { OverlaysService } from '../../services/screen/overlays.service';
import { isUnreached } from '../../services/server/call';
import { ConfigurationService } from '../../services/state/configuration.service';
import { type OpenForm, type UnsavedForm, whereIn } from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { ListFrameComponent } from '../list/list-frame.component';
import { RecordActivitiesComponent } from '../record/links/record-activities.component';
import { RecordLinksComponent } from '../record/links/record-links.component';
import { RecordFieldComponent } from '../record/record-field.component';
import type { FormRecord, RecordKind } from '../record/record-kind';
import { SavedMessageComponent } from '../record/saved-message.component';
import { Saving } from '../record/saving';
import { RecordCodeComponent } from './record-code.component';
import { categoryOfName, type Classification, type OpenedRecord, storePlace } from './record-data';
import { RecordPhotosComponent } from './record-photos.component';
import { RecordState } from './record-state';
import { choicesOf, fieldsOf, levelsOf, missingIn, type RegisterLists } from './record-view';

/** The form of one record of any kind. It stores the record itself and stays open on it. */
@Component({
  selector: 'record-form',
  imports: [
    CategoryPickerComponent,
    IonButton,
    IonToolbar,
    ListFrameComponent,
    PlacePickerComponent,
    RecordActivitiesComponent,
    RecordCodeComponent,
    RecordFieldComponent,
    RecordLinksComponent,
    RecordPhotosComponent,
    SavedMessageComponent,
    SpezifikationenComponent,
    TranslatePipe,
  ],
  templateUrl: './record-form.component.html',
  styleUrl: './record-form.component.css',
})
export class RecordFormComponent implements OnInit {
  private readonly changes = inject(ChangeMarks);
  private readonly codes = inject(Codes);
  private readonly configuration = inject(ConfigurationService);
  private readonly db = inject(DbService);
  private readonly numbers = inject(NumbersService);
  private readonly overlays = inject(OverlaysService);
  private readonly store = inject(Store);
  private readonly translate = inject(TranslateService);
  private readonly unfinished = inject(Unfinished);

  /** Route of the module. */
  readonly page = input.required<string>();
  readonly kind = input.required<RecordKind>();
  readonly opened = input.required<OpenedRecord>();
  readonly lists = input.required<RegisterLists>();
  /** Key of why nothing of the record can be changed. */
  readonly closed = input('');
  /** Key of what else there is to say about it, which keeps nobody from his work. */
  readonly notice = input('');
  readonly covered = input(false);

  readonly saved = output<OpenedRecord>();
  /** Something of the record was stored: lists read it again. */
  readonly changed = output();
  /** A floor or room is missing: the owner makes one and puts it into `place`. */
  readonly make = output<PlaceLevel>();
  readonly back = output();

  readonly state = new RecordState(this.kind);
  readonly record = this.state.record;
  readonly place = this.state.place;

  protected readonly regis = Number.parseInt(this.configuration.getConfvalue('regisaktiv')) === 1;
  private readonly message = viewChild(SavedMessageComponent);
  protected readonly saving = new Saving(this.message);
  private readonly categories = viewChild(CategoryPickerComponent);
  private readonly places = viewChild.required(PlacePickerComponent);
  private readonly spezChild = viewChild.required(SpezifikationenComponent);
  private readonly frame = viewChild.required(ListFrameComponent);

  /** The server has it. */
  protected readonly known = computed(() => this.record().online_id > 0);
  /** Its place, category and name stay. */
  protected readonly settled = computed(
    () => !!this.closed() || (this.kind().settles && this.known()),
  );
  protected readonly says = linkedSignal(() => this.notice());
  protected readonly linked = computed(() =>
    this.kind().settles ? this.known() : this.record().id > 0,
  );
  protected readonly levels = computed(() => levelsOf(this.kind()));
  protected readonly fields = computed(() => fieldsOf(this.kind(), this.record(), this.lists()));
  protected readonly PLACES = PLACES;
  protected readonly choicesOf = choicesOf;
  private readonly category = computed(() => {
    const wanted = this.record().tech_id || this.opened().category;
    return this.lists().kategorien.find(({ id }) => id === wanted);
  });
  protected readonly spezliste = computed(
    () => this.category()?.[this.kind().categoryFields] ?? '',
  );
  /** What the account wants the code to hold. */
  private readonly codeHolds = computed(
    () => this.kind().codeHolds?.[this.configuration.getConfvalue('sco')] ?? '',
  );
  protected readonly codeValid = computed(() =>
    (this.record().barcode ?? '').includes(this.codeHolds()),
  );
  /** Names of what has to be entered before the record can be saved. */
  protected readonly missing = computed(() => {
    const code = this.codeValid() ? [] : ['GENERAL.GENERAL.barcode'];
    const group = this.categories()?.group();
    const missing = missingIn(this.kind(), this.state.now(), this.settled(), group);
    return [...code, ...missing].map((key) => this.text(key)).join(', ');
  });
  protected readonly buttonname = computed(() => {
    const { addButton, saveButton } = this.kind().texts;
    return this.text(this.record().id ? saveButton : addButton);
  });
  /** As it stands in the form, saved or not. */
  protected readonly shown = () => ({
    record: { ...this.record(), ...this.state.row() },
    spez: this.spezChild().spez(),
  });

  constructor() {
    inject(NewIds)
      .given.pipe(takeUntilDestroyed())
      .subscribe((given) => {
        this.spezChild().renumber(this.state.renumber(given));
      });
  }

  ngOnInit(): void {
    this.start(this.opened());
    // in a record that somebody else holds it can't be gone on with
    if (!this.closed()) void this.resume();
  }

  /** The record was stored anew, and takes the place of what is shown. */
  async renew(opened: OpenedRecord): Promise<void> {
    this.start(opened);
    await this.spezChild().reload();
  }

  untouched(): boolean {
    return this.frame().untouched();
  }

  private start(opened: OpenedRecord): void {
    const { record } = opened;
    // where codes follow a rule, a stored record gets none that breaks it
    const keeps = record.id && (this.codeHolds() || this.closed());
    const barcode = ownCode(record) || (keeps ? '' : this.codes.newCode());
    this.state.start({ ...opened, record: { ...record, barcode } });
  }

  /** What was typed here when the app was ended is there again. */
  private resume(): Promise<void> {
    const { placeGiven = [] } = this.kind();
    const given = placeGiven.map((level) => COLUMN_OF_LEVEL[level]);
    return this.unfinished.resume(this.form(), [...given, 'anlage_id'], (left) => {
      this.patch(left.values);
      const [now, then, chosen] = [this.place(), placeOf(left.where), this.levels()];
      // a floor or room of another building is none here
      const isHere = PLACE_LEVELS.every(
        (each) => chosen.includes(each) || then[each] === now[each],
      );
      if (left.moved && isHere) this.place.set(then);
      this.state.copied = (left.opened as OpenedRecord).copied;
      this.spezChild().enter(left.fields);
    });
  }

  private form(): OpenForm {
    const { id: record_id, anlage_id } = this.record();
    const where = whereIn({ ...movedTo(this.place()), anlage_id });
    const opened = { copied: this.state.copied };
    return { page: this.page(), kind: this.kind().element, record_id, opened, where };
  }

  /** For the next start, should the system end the app. */
  protected readonly unsavedForm = (): UnsavedForm => ({
    ...this.form(),
    ...this.state.entered(),
    name: `${this.record()[this.kind().name] ?? ''}`,
    fields: this.spezChild().entered(),
  });

  /** After a building or floor was made. */
  reloadPlaces(): void {
    this.places().reload();
  }

  /** Is there anything that only this form holds? */
  readonly unsaved = (): boolean => this.state.changed() || this.spezChild().changed();

  /** What is shown, for a copy; nothing while it couldn't be stored, which it tells. */
  async entered() {
    const names = this.missing();
    if (names) {
      await this.overlays.presentAlert(this.translate.instant('REGISTER.missing', { names }));
      return undefined;
    }
    const own = this.ownNumbers();
    if (!(await this.numbers.settle(own))) return undefined;
    this.takeNumbers(own);
    const { record } = this.shown();
    return {
      record: { ...record, ...this.regisOfCategory() },
      spez: this.spezChild().touched(),
    };
  }

  protected patch(values: Partial<FormRecord>): void {
    this.state.patch(values);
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
    if (tech_id !== this.record().tech_id)
      for (const { ofCategory, column } of this.kind().fields) if (ofCategory) this.set(column, 0);
    this.patch(this.regis ? { tech_id, regisfacid } : { tech_id });
  }

  /** Stores what is entered if that asks nothing of the user. False: it could have been, and wasn't. */
  protected readonly keep = async (): Promise<boolean> => {
    const complete = !this.missing() && !anyUnclear(this.record());
    if (!this.unsaved() || !complete) return true;
    const { copied } = this.state;
    const stored = await this.saveElement();
    // its room may be chosen after the photo
    this.state.copied = copied;
    return stored;
  };

  /** True once it is stored. */
  protected async saveElement(): Promise<boolean> {
    const { created, updated } = this.kind().texts;
    const own = this.ownNumbers();
    const stored = await this.saving.save({
      numbers: own,
      store: () => {
        this.takeNumbers(own);
        return this.storeElement();
      },
      says: this.record().id ? updated : created,
    });
    if (!stored) return false;
    void this.lock();
    for (const [entry, column] of Object.entries(this.kind().remembered ?? {}))
      await this.store.set(entry, `${this.state.row()[column]}`);
    return true;
  }

  private async storeElement(): Promise<void> {
    this.patch(this.regisOfCategory());
    const entered = this.state.now();
    const id = await storePlace(this.db, this.kind(), entered, (target, tx) =>
      this.spezChild().saveSpez(target, tx),
    );
    if (!id) throw new Error(this.text('REGISTER.norecord'));
    this.spezChild().saved(id);
    this.saved.emit(this.state.saved(id, entered));
    this.changed.emit();
  }

  /** What is stored in place of no REGIS code. */
  private regisOfCategory(): Partial<FormRecord> {
    if (!this.regis || !this.kind().regis) return {};
    return { regisfacid: regisCode(this.category(), this.record().regisfacid) };
  }

  protected take(barcode: string): void {
    this.state.coded(barcode);
    if (this.record().id) this.changed.emit();
  }

  private async lock(): Promise<void> {
    const failure = await this.changes.lock();
    const { lockFailed } = this.kind().texts;
    if (!this.known() || !lockFailed) return;
    const unreached = isUnreached(failure);
    this.says.set(unreached ? 'REGISTER.notlocked' : this.notice());
    if (!failure || unreached) return;
    log(lockFailed, failure);
    const reason = escapeText(failure instanceof Error ? failure.message : failure);
    const text = `${this.text(lockFailed)}: ${reason}<br><br>${this.text('REGISTER.kept')}`;
    await this.overlays.presentAlert(text);
  }

  private ownNumbers() {
    const record = this.record();
    return this.kind().fields.map(({ column, label }) => ({
      column,
      name: this.text(label),
      value: record[column],
    }));
  }

  private takeNumbers(own: ReturnType<typeof this.ownNumbers>): void {
    this.patch(Object.fromEntries(own.map(({ column, value }) => [column, value])));
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
