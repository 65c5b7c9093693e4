import { Component, computed, inject, input, type OnInit, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { DialogService } from '../../../components/dialog/dialog.service';
import { FixedFieldComponent } from '../../../components/helpers/picker/fixed-field.component';
import { ReportedRecordsComponent } from '../../../components/helpers/reported/reported-records.component';
import { SpezifikationenComponent } from '../../../components/helpers/spezifikationen/spezifikationen.component';
import { CameraPage } from '../../../components/modals/camera/camera.page';
import { DbService } from '../../../services/db/db.service';
import { PLACES } from '../../../services/elements/kinds';
import { faultPictures } from '../../../services/pictures/record-pictures';
import { ConfigurationService } from '../../../services/tools/configuration.service';
import { NumbersService } from '../../../services/tools/numbers.service';
import { OverlaysService } from '../../../services/tools/overlays.service';
import { escapeText } from '../../../services/tools/text';
import { ToolsService } from '../../../services/tools/tools.service';
import { UploadRoad } from '../../../services/transfer/upload-road.service';
import { MST_ELEMENTS } from '../elements';
import { MstFormBarComponent } from '../mst-form-bar.component';
import { WhileSendingDirective } from '../while-sending.directive';
import { elementOf, type Fault, rowOf, storeFault } from './sto-data';
import { StoFieldsComponent } from './sto-fields.component';
import { missingIn, openFault, type StoLists, namesOf } from './sto-opening';
import { StoUpload } from './sto-upload.service';

/** The form of one fault. It stores the fault itself, and stays open on it until that is sent. */
@Component({
  selector: 'app-mst-sto-edit',
  imports: [
    DialogFrameComponent,
    FixedFieldComponent,
    IonButton,
    MstFormBarComponent,
    ReportedRecordsComponent,
    SpezifikationenComponent,
    StoFieldsComponent,
    TranslatePipe,
  ],
  templateUrl: './sto-form.page.html',
  hostDirectives: [WhileSendingDirective],
})
export class MstStoEditPage implements OnInit {
  readonly dialog = inject<DialogRef<void>>(DialogRef);
  private readonly configuration = inject(ConfigurationService);
  private readonly db = inject(DbService);
  private readonly dialogs = inject(DialogService);
  private readonly numbers = inject(NumbersService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  protected readonly sending = inject(WhileSendingDirective);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);
  private readonly upload = inject(StoUpload);

  /** The fault to edit, 0 for a new one; the other inputs are what that starts with. */
  readonly stoid = input(0);
  readonly typ = input('');
  readonly mstname = input('');
  readonly selectedItem = input(0);
  readonly selectedObjekt_id = input(0);
  readonly ref_id = input(0);
  readonly akt_id = input(0);
  readonly quest_id = input(0);
  readonly beschreibung = input('');

  /** Nothing until all is read. */
  protected readonly mst = signal<Fault | undefined>(undefined);
  protected readonly lists = signal<StoLists>({ prio: [], kategorien: [], adressen: [] });
  protected readonly titelstandort = signal('');
  /** What the database holds of it, or what a new one started with. */
  private stored?: Fault;
  private saving = false;

  private readonly bar = viewChild.required(MstFormBarComponent);
  private readonly spezChild = viewChild.required(SpezifikationenComponent);

  protected readonly element = computed(() => elementOf(this.mst()!));
  protected readonly typtext = computed(() => PLACES[MST_ELEMENTS[this.element().typ]].label);
  /** A building is spoken of as an object. */
  protected readonly where = computed(() =>
    this.element().typ === 'Gebaeude' ? 'Objekt' : this.element().typ,
  );
  protected readonly missing = computed(() =>
    missingIn(this.mst()!)
      .map((key) => this.translate.instant(key))
      .join(', '),
  );

  constructor() {
    this.dialog.unsaved = () => {
      const mst = this.mst();
      if (!mst) return false;
      const changed = JSON.stringify(rowOf(mst)) !== JSON.stringify(rowOf(this.stored!));
      return changed || this.spezChild().changed();
    };
  }

  async ngOnInit(): Promise<void> {
    // an upload gives places other ids: the form would write the old ones back
    if (this.road.busy()) return this.dialog.close();
    try {
      await this.getMST();
    } catch (error) {
      await this.overlays.presentAlert(escapeText(error));
      this.dialog.close();
    }
  }

  private async getMST(): Promise<void> {
    const info = {
      stoid: this.stoid(),
      typ: this.typ(),
      mstname: this.mstname(),
      selectedItem: this.selectedItem(),
      selectedObjekt_id: this.selectedObjekt_id(),
      ref_id: this.ref_id(),
      akt_id: this.akt_id(),
      quest_id: this.quest_id(),
      beschreibung: this.beschreibung(),
    };
    const opened = await openFault(this.db, this.translate, info, {
      userId: this.tools.userId(),
      users: this.tools.users(),
      conf: (key) => this.configuration.getConfvalue(key),
    });
    if (!opened) throw this.gone();
    this.lists.set(opened);
    this.titelstandort.set(opened.mstname);
    this.mst.set((this.stored = opened.mst));
  }

  /** True once it is stored, with its own fields or not at all. */
  protected async saveSto(showmeldung = true): Promise<boolean> {
    if (this.saving || this.road.busy()) return false;
    this.saving = true;
    try {
      this.bar().message().clear();
      if (!(await this.numbers.settle(this.spezChild().spez()))) return false;
      const isNew = !this.mst()!.id;
      if (!(await this.overlays.storing(() => this.store()))) return false;
      if (isNew || showmeldung)
        this.bar()
          .message()
          .show(isNew ? 'STO.EDIT.message2' : 'STO.EDIT.message1');
      return true;
    } finally {
      this.saving = false;
    }
  }

  private async store(): Promise<void> {
    const names = () => namesOf(this.mst()!, this.tools.users());
    const mst = { ...this.mst()!, ...names() };
    const id = await storeFault(this.db, mst, (target, tx) =>
      this.spezChild().saveSpez(target, tx),
    );
    if (!id) throw this.gone();
    this.stored = mst;
    // somebody may have gone on typing
    this.patch({ id, ...names() });
  }

  protected async photoModal(): Promise<void> {
    if (this.road.busy()) return;
    const { id, online_id, objekt_id, ref_id, akt_id } = this.mst()!;
    const closed = await this.dialogs.openDialog(CameraPage, {
      pfad: faultPictures({ ref_id, akt_id }),
      id,
      onlineid: online_id ?? 0,
      objekt_id: akt_id || ref_id || (objekt_id ?? 0),
      itemid: this.selectedItem(),
    });
    if (closed) this.patch(closed);
  }

  protected async hochladen(): Promise<void> {
    if (!(await this.saveSto(false))) return;
    const left = await this.sending.wait(this.upload.send(this.mst()!.id));
    if (left) this.patch({ online_id: left.online_id });
    else this.dialog.close();
  }

  protected patch(values: Partial<Fault>): void {
    this.mst.update((mst) => mst && { ...mst, ...values });
  }

  private gone(): Error {
    return new Error(this.translate.instant('REGISTER.norecord'));
  }
}
