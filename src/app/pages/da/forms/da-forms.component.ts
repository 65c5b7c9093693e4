import {
  ChangeDetectorRef,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonButtons, IonIcon } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, copyOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { Store } from '../../../platform/store';
import { Back } from '../../../services/back/back.service';
import { ownCode } from '../../../services/codes/stored-codes';
import { DbService } from '../../../services/db/db.service';
import { LabelPrinter } from '../../../services/labels/label-printer.service';
import { createFloor } from '../../../services/places/create';
import { PlaceNames } from '../../../services/places/names.service';
import { checkObjectinBearbeitung } from '../../../services/places/objects';
import { choose, type PlaceLevel, placeOf } from '../../../services/places/place';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ConfigurationService } from '../../../services/state/configuration.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import type { LeftForm } from '../../../services/unfinished/left-forms';
import { BauteileComponent } from '../../anlagen/bauteile.component';
import type { RecordKind } from '../../record/record-kind';
import type { OpenedRecord } from '../../register/record-data';
import { RecordFormComponent } from '../../register/record-form.component';
import type { RegisterLists } from '../../register/record-view';
import { BuildingQuestion } from '../building/building-question.service';
import { onObjectsChanged } from '../objects-changed';
import { onChosenOut } from '../chosen-out';
import { AssessmentLinkComponent } from './assessment-link.component';
import { Copies, type CopySource } from './copies.service';
import type { CopiedKind } from './copy-record';
import { formLists } from './form-lists';
import { DA_ANLAGE, DA_BAUTEIL, DA_RAUM, DA_RAUM_FOR } from './kinds';
import {
  lastRoomIn,
  newAnlage,
  newBauteil,
  newRaum,
  openStoredRecord,
  type Within,
} from './records';
import { RoomScanComponent } from './room-scan.component';

addIcons({ addCircleOutline, copyOutline });

const KINDS = { raeume: DA_RAUM, anlagen: DA_ANLAGE, teile: DA_BAUTEIL };

/** A form over the list, or over another one. */
interface Card {
  readonly kind: RecordKind;
  readonly lists: RegisterLists;
  readonly opened: OpenedRecord;
  readonly saved?: (opened: OpenedRecord) => void;
}

/**
 * The forms of data collection, as cards over the page's list:
 *
 *     <list-frame [covered]="forms.shown()">…</list-frame>
 *     <da-forms #forms page="DaRaumePage" (changed)="loadElemente()" />
 *
 * The page says which record is edited, added or copied; the rest happens here: a component over its
 * installation, a missing room over both. Nothing opens while an upload runs.
 */
@Component({
  selector: 'da-forms',
  imports: [
    AssessmentLinkComponent,
    BarButtonComponent,
    BauteileComponent,
    IonButton,
    IonButtons,
    IonIcon,
    RecordFormComponent,
    RoomScanComponent,
    TranslatePipe,
  ],
  templateUrl: './da-forms.component.html',
  providers: [LabelPrinter],
})
export class DaFormsComponent {
  private readonly buildings = inject(BuildingQuestion);
  private readonly configuration = inject(ConfigurationService);
  private readonly copies = inject(Copies);
  private readonly db = inject(DbService);
  private readonly names = inject(PlaceNames);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly steps = inject(Back);
  private readonly store = inject(Store);
  private readonly translate = inject(TranslateService);
  private readonly view = inject(ChangeDetectorRef);
  private readonly bauteile = viewChild(BauteileComponent);
  private readonly forms = viewChildren(RecordFormComponent);

  protected readonly DA_RAUM = DA_RAUM;

  /** Route of the module. */
  readonly page = input.required<string>();
  /** Something was stored: the page reads its lists again. */
  readonly changed = output();

  protected readonly cards = signal<readonly Card[]>([]);
  /** A second tap while a form is on its way opens no second one. */
  private opening = false;
  /** The list is covered. */
  readonly shown = computed(() => this.cards().length > 0);

  constructor() {
    inject(LabelPrinter)
      .stored.pipe(takeUntilDestroyed())
      .subscribe(() => this.reload());
    onObjectsChanged(() => this.check());
    onChosenOut((left) => this.resume(left));
  }

  /** A room on the floor that `within` names. */
  addRaum(within: Within): Promise<void> {
    return this.show(DA_RAUM, ({ kategorien }) => newRaum(this.store, within, kategorien));
  }

  /** An installation in the object and building, without a room. */
  addAnlage(within: Within): Promise<void> {
    return this.show(DA_ANLAGE, ({ kategorien }) => newAnlage(this.store, within, kategorien));
  }

  addBauteil(anlage_id: number): Promise<void> {
    return this.show(DA_BAUTEIL, () => newBauteil(this.db, anlage_id));
  }

  edit(element: CopiedKind, id: number): Promise<void> {
    return this.show(KINDS[element], () => openStoredRecord(this.db, KINDS[element], id));
  }

  private async resume({ kind, record_id, where, outside }: LeftForm): Promise<void> {
    if (record_id) return this.edit(kind as CopiedKind, record_id);
    if (kind === 'teile') return this.addBauteil(where.anlage_id);
    const isAnlage = kind === 'anlagen';
    // the building may have been deleted since
    const geb_id = outside
      ? 0
      : where.gebaeude_id || (await this.buildings.ask(where.objekt_id, { orNone: isAnlage }));
    if (geb_id === undefined) return;
    const text = (key: string): string => this.translate.instant(key);
    if (!geb_id && !isAnlage)
      return this.overlays.presentAlert(text('DA.ROOMS.nobuildinghint'), text('DA.BUILDINGS.none'));
    const within = { ...placeOf(where), geb_id };
    const room = within.etage_id ? DA_RAUM : DA_RAUM_FOR;
    await (isAnlage
      ? this.addAnlage(within)
      : this.show(room, ({ kategorien }) => newRaum(this.store, within, kategorien)));
    // the form takes its entries while they are the chosen ones
    this.view.detectChanges();
  }

  /** Asks first. The copy of an installation opens. */
  copy(element: CopiedKind, id: number, name: string): Promise<void> {
    return this.makeCopy(KINDS[element], { id, name });
  }

  /** The next one starts where the last one was saved. */
  protected async next(form: RecordFormComponent, card: Card): Promise<void> {
    if (!(await this.steps.mayClose(form))) return;
    const { objekt_id, geb_id } = form.place();
    const anlage_id = Number(form.record()['anlage_id']);
    const open = async ({ kategorien }: RegisterLists) => {
      if (card.kind === DA_RAUM) return newRaum(this.store, form.place(), kategorien);
      if (card.kind === DA_BAUTEIL) return newBauteil(this.db, anlage_id);
      const room = await lastRoomIn(this.db, this.store, geb_id);
      return newAnlage(this.store, { objekt_id, geb_id, ...room }, kategorien);
    };
    await this.show(card.kind, open, { replaces: card });
  }

  /** It takes along what was entered and not saved; the source keeps what is stored. */
  protected async copyOf(form: RecordFormComponent, card: Card): Promise<void> {
    const entered = await form.entered();
    if (!entered) return;
    const { id, [card.kind.name]: name } = entered.record;
    await this.makeCopy(card.kind, { id, name: `${name}`, entered }, card);
  }

  protected async make(level: PlaceLevel, form: RecordFormComponent): Promise<void> {
    const place = { ...form.place(), raum_id: 0 };
    const take = (chosen: PlaceLevel, id: number) => {
      form.place.update((before) => choose(before, chosen, id));
      form.reloadPlaces();
    };
    if (level === 'raum_id')
      return this.show(DA_RAUM_FOR, ({ kategorien }) => newRaum(this.store, place, kategorien), {
        saved: (room) => {
          take('etage_id', room.place.etage_id);
          take('raum_id', room.record.id);
        },
      });
    if (this.road.busy()) return;
    const bezeichnung = await this.names.ask('etagen');
    if (!bezeichnung) return;
    const { objekt_id, geb_id: gebaeude } = place;
    take('etage_id', await createFloor(this.db, { objekt_id, gebaeude, bezeichnung }));
    this.changed.emit();
  }

  protected reload(): void {
    this.bauteile()?.reload();
    this.changed.emit();
  }

  protected close(card: Card): void {
    this.cards.update((cards) => cards.filter((each) => each !== card));
  }

  /**
   * Another page may have changed or deleted what a form shows, or sent its object: then those over
   * it close. What is entered and not saved stays.
   */
  private async check(): Promise<void> {
    const forms = this.forms();
    const before = this.cards();
    const cards: Card[] = [];
    for (const [i, card] of before.entries()) {
      const { id, barcode } = forms[i].record();
      const found = id ? await openStoredRecord(this.db, card.kind, id) : card.opened;
      if (!found || !(await checkObjectinBearbeitung(this.db, found.place.objekt_id))) break;
      // the code that the form has made up stays: a label may have it
      const record = ownCode(found.record) ? found.record : { ...found.record, barcode };
      const stored = { ...found, record };
      const same = !id || forms[i].state.shows(stored);
      cards.push(same ? card : { ...card, opened: { ...forms[i].state.now(), ...stored } });
      if (!same) break;
    }
    // also what was entered or opened meanwhile
    if (this.cards() === before && !forms.some((form) => form.unsaved())) this.cards.set(cards);
  }

  private async makeCopy(kind: RecordKind, source: CopySource, replaces?: Card): Promise<void> {
    if (this.road.busy()) return;
    const id = await this.copies.copy(kind, source);
    if (!id) return;
    this.reload();
    if (kind !== DA_ANLAGE) return;
    const open = async () => {
      const opened = await openStoredRecord(this.db, kind, id);
      return opened && { ...opened, copied: true };
    };
    await this.show(kind, open, { replaces });
  }

  private async show(
    kind: RecordKind,
    open: (lists: RegisterLists) => OpenedRecord | Promise<OpenedRecord | undefined>,
    { saved, replaces }: Pick<Card, 'saved'> & { replaces?: Card } = {},
  ): Promise<void> {
    if (this.opening || this.road.busy()) return;
    this.opening = true;
    try {
      const lists = await formLists(this.db, this.configuration, kind);
      const opened = await open(lists);
      if (!opened) await this.overlays.presentAlert(this.translate.instant('REGISTER.norecord'));
      else
        this.cards.update((cards) => [
          ...cards.filter((card) => card !== replaces),
          { kind, lists, opened, saved },
        ]);
    } finally {
      this.opening = false;
    }
  }
}
