import { computed, Directive, inject, type OnInit, signal, viewChild } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CameraPage } from '../../components/camera/camera.page';
import { DialogRef } from '../../components/dialog/dialog-ref';
import { DialogService } from '../../components/dialog/dialog.service';
import { SpezifikationenComponent } from '../../components/spezifikationen/spezifikationen.component';
import { type Db, DbService } from '../../services/db/db.service';
import { anyUnclear } from '../../services/formats/numbers';
import { escapeText } from '../../services/formats/text';
import { ELEMENTS } from '../../services/elements/kinds';
import type { PictureOwner } from '../../services/pictures/kinds';
import { OverlaysService } from '../../services/screen/overlays.service';
import { ConfigurationService } from '../../services/state/configuration.service';
import { ToolsService } from '../../services/state/tools.service';
import { UploadRoad } from '../../services/transfer/upload/upload-road.service';
import {
  type OpenForm,
  type UnsavedForm,
  WHERE,
  type Where,
  whereIn,
} from '../../services/unfinished/left-forms';
import { Unfinished } from '../../services/unfinished/unfinished.service';
import { ModuleFormBarComponent } from './module-form-bar.component';
import { changes, Saving, withLater } from './saving';
import { type FormKind, type FormRow, storeRecord } from './store-record';

/** A record as its form works on it; `id` is 0 until it is saved. */
export interface Draft {
  readonly id: number;
  readonly online_id: number | null;
  /** Number of its photos. */
  readonly bilder: number;
}

/** The lists that open their forms. */
const PAGES = {
  stoerungen: 'MstStoPage',
  mangel: 'MstMglPage',
  ticket: 'MstTicketPage',
  massnahmen: 'MnListePage',
  equipment: 'EqListePage',
} as const satisfies Record<FormKind, string>;

/**
 * What a new record keeps though nobody has touched it: its code can be on a label already, and its deadline
 * counts from the day when it was begun.
 */
const KEPT = ['barcode', 'cdate', 'create_time', 'datum', 'datum_ma'];

/**
 * The form of one record. It stores the record itself, and stays open on it. Each form says what its
 * record is and shows `record` in its fields, with a `spez-liste` and a `module-form-bar`.
 */
@Directive()
export abstract class ModuleForm<K extends FormKind, R extends Draft> implements OnInit {
  readonly dialog = inject<DialogRef<unknown>>(DialogRef);
  protected readonly configuration = inject(ConfigurationService);
  protected readonly db = inject(DbService);
  protected readonly dialogs = inject(DialogService);
  protected readonly overlays = inject(OverlaysService);
  protected readonly road = inject(UploadRoad);
  protected readonly tools = inject(ToolsService);
  protected readonly translate = inject(TranslateService);
  private readonly unfinished = inject(Unfinished);

  protected abstract readonly element: K;
  /** Keys of what is said once the record is stored: a new one, and one that was there. */
  protected abstract readonly added: string;
  protected abstract readonly updated: string;

  /** Reads the record, or starts a new one, with what the form offers for choice. Nothing: it is gone. */
  protected abstract getRecord(): Promise<R | undefined>;
  /** Keys of the names of what has to be entered before it can be saved. */
  protected abstract missingIn(record: R): string[];
  /** The columns that are stored. */
  protected abstract rowOf(record: R): FormRow<K>;
  /** What saving sets beside what was entered. */
  protected completed(_record: R): Partial<R> {
    return {};
  }
  /** Its own fields with numbers, each with the key of its name. */
  protected readonly numberFields: Partial<Record<keyof R, string>> = {};
  /** Stores what stands in tables of their own, in the transaction that stores the record. */
  protected storeFields(id: number, tx: Db): Promise<unknown> {
    return this.spezChild().saveSpez(id, tx);
  }
  /** What it is on, or where it is. */
  protected whereOf(record: R): Where {
    return whereIn(record);
  }
  /** Levels of that which the form doesn't offer for choice. */
  protected readonly given: readonly (keyof Where)[] = WHERE;
  /** Where its photos belong, and who hears of each new one. */
  protected abstract photosOf(
    record: R,
  ): Pick<PictureOwner, 'pfad' | 'objekt_id' | 'itemid'> & { readonly changed?: () => unknown };

  /** Nothing until all is read. */
  protected readonly record = signal<R | undefined>(undefined);
  /** What the database holds of it, or what a new one started with. */
  private stored?: R;

  protected readonly bar = viewChild.required(ModuleFormBarComponent);
  protected readonly spezChild = viewChild.required(SpezifikationenComponent);
  private readonly saving = new Saving(() => this.bar().message());

  protected readonly missing = computed(() =>
    this.missingIn(this.record()!)
      .map((key) => this.translate.instant(key))
      .join(', '),
  );

  constructor() {
    this.dialog.unsaved = () => {
      const record = this.record();
      if (!record) return false;
      const changed =
        JSON.stringify(this.rowOf(record)) !== JSON.stringify(this.rowOf(this.stored!));
      return changed || this.spezChild().changed();
    };
    this.dialog.form = () => this.entered();
  }

  async ngOnInit(): Promise<void> {
    // an upload gives places other ids: the form would write the old ones back
    if (this.road.busy()) return this.dialog.close();
    try {
      const record = await this.getRecord();
      if (!record) throw this.gone();
      this.show(record);
      await this.resume();
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
      this.dialog.close();
    }
  }

  protected show(record: R): void {
    this.record.set((this.stored = record));
  }

  /** What was typed here when the app was ended is there again. */
  protected resume(): Promise<void> {
    const form = this.openForm(this.record()!);
    return this.unfinished.resume(form, this.given, (left) => {
      this.patch({ ...left.values, ...(left.moved && left.where) } as Partial<R>);
      this.spezChild().enter(left.fields);
    });
  }

  private openForm(record: R): OpenForm {
    const { page, opened } = { page: PAGES[this.element], opened: this.dialog.inputs };
    return { page, kind: this.element, record_id: record.id, opened, where: this.whereOf(record) };
  }

  private entered(): UnsavedForm {
    const record = this.record()!;
    const written = Object.keys(this.rowOf(record));
    const changed = Object.entries(changes(this.stored!, record)).filter(
      ([name]) => written.includes(name) && !(WHERE as readonly string[]).includes(name),
    );
    const kept = record.id ? [] : Object.entries(record).filter(([name]) => KEPT.includes(name));
    return {
      ...this.openForm(record),
      name: `${record[ELEMENTS[this.element].name as keyof R] ?? ''}`,
      values: Object.fromEntries([...changed, ...kept]),
      fields: this.spezChild().entered(),
      moved: JSON.stringify(this.whereOf(record)) !== JSON.stringify(this.whereOf(this.stored!)),
    };
  }

  /** True once it is stored, with its own fields or not at all. */
  protected save(showmeldung = true): Promise<boolean> {
    const own = Object.entries(this.numberFields).map(([column, label]) => ({
      column,
      name: this.translate.instant(label as string),
      value: this.record()![column as keyof R] as unknown,
    }));
    const updated = showmeldung ? this.updated : undefined;
    return this.saving.save({
      numbers: own,
      store: () => {
        const numbers = own.map(({ column, value }) => [column, value]);
        this.patch(Object.fromEntries(numbers) as Partial<R>);
        return this.store();
      },
      says: this.record()!.id ? updated : this.added,
    });
  }

  private async store(): Promise<void> {
    const entered = this.record()!;
    const record = { ...entered, ...this.completed(entered) };
    const id = await storeRecord(
      this.db,
      this.element,
      record.id,
      this.rowOf(record),
      (target, tx) => this.storeFields(target, tx),
    );
    if (!id) throw this.gone();
    this.stored = record;
    // somebody may have gone on typing, also in the user-defined fields
    this.spezChild().saved(id);
    this.record.update((now) => ({ ...withLater(record, entered, now!), id }));
  }

  /**
   * Stores what is entered if that asks nothing of the user: the system may end the app behind the
   * camera. False: it could have been stored, and wasn't.
   */
  private async keep(): Promise<boolean> {
    const complete = !this.missing() && !anyUnclear(this.record()!);
    return !this.dialog.unsaved() || !complete || this.save();
  }

  protected async photoModal(): Promise<void> {
    if (this.road.busy() || !(await this.keep())) return;
    const record = this.record()!;
    const owner = { ...this.photosOf(record), id: record.id, onlineid: record.online_id ?? 0 };
    const closed = await this.dialogs.openDialog(CameraPage, owner);
    if (closed) this.record.update((now) => ({ ...now!, ...closed }));
  }

  /** Takes what the user has chosen; what is `stored` already is nothing to save. */
  protected take(values: Partial<R>, stored: boolean): void {
    this.patch(values);
    if (stored) this.stored = { ...this.stored!, ...values };
  }

  protected patch(values: Partial<R>): void {
    this.record.update((record) => record && { ...record, ...values });
  }

  private gone(): Error {
    return new Error(this.translate.instant('REGISTER.norecord'));
  }
}
