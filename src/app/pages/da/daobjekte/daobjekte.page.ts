/*
 * Runs one page in three modes: the list of objects that are out, the choice of objects to take
 * out, and the card of one object. The signal `objekte` is the single source; lists, counts and
 * card places are computed from it. Checking out, uploading, syncing and deleting are done by
 * services, and afterwards loadObjekte() reads again and drops choices that no longer hold.
 * Creating and deleting go through store(), which also renews the shared object cache.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton, IonIcon, IonRadio, IonRadioGroup, IonToolbar } from '@ionic/angular';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  addCircleOutline,
  businessOutline,
  cloudDownloadOutline,
  cloudUploadOutline,
  syncOutline,
} from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { Store } from '../../../platform/store';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { ElementDeletion } from '../../../services/elements/delete.service';
import { entriesLost } from '../../../services/elements/entries-lost';
import { escapeText } from '../../../services/formats/text';
import { CheckOut } from '../../../services/places/collection/check-out.service';
import { ObjectSync } from '../../../services/places/collection/object-sync.service';
import { ObjectUpload } from '../../../services/places/collection/object-upload.service';
import { PlaceNames } from '../../../services/places/names.service';
import { ObjectCache } from '../../../services/places/objects';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { onViewEntered } from '../../../services/screen/view-entered';
import { isDemo } from '../../../services/server/demo-user';
import { Locks } from '../../../services/server/locks';
import { ParametersService } from '../../../services/state/parameters.service';
import { ToolsService } from '../../../services/state/tools.service';
import { UnclearAnswers } from '../../../services/transfer/before/unclear-answers.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { ListFrameComponent } from '../../list/list-frame.component';
import { onChosenOut } from '../chosen-out';
import { PictureBadgeComponent } from '../../list/picture-badge.component';
import { EntryRowComponent } from '../../list/rows/entry-row.component';
import type { EntryRow } from '../../list/rows/rows';
import { PlaceCardComponent } from '../forms/place-card.component';
import { MaximalObjekte, ObjektAuswahlComponent } from './objekt-auswahl.component';
import { createObjekt, type DaObjekt, hasContents, loadObjekte } from './objekte-data';

addIcons({
  addCircleOutline,
  businessOutline,
  cloudDownloadOutline,
  cloudUploadOutline,
  syncOutline,
});

/** With whether the server may have it already, though it didn't say so. */
type Shown = DaObjekt & { readonly unclear: boolean };

/** The objects that are out for data collection on this device; here they come and go. */
@Component({
  selector: 'app-daobjekte',
  imports: [
    BarButtonComponent,
    EntryRowComponent,
    IonButton,
    IonIcon,
    IonRadio,
    IonRadioGroup,
    IonToolbar,
    ListFrameComponent,
    ObjektAuswahlComponent,
    PictureBadgeComponent,
    PlaceCardComponent,
    TranslatePipe,
  ],
  templateUrl: './daobjekte.page.html',
  styleUrl: './daobjekte.page.css',
})
export class DaobjektePage {
  private readonly checkOut = inject(CheckOut);
  private readonly db = inject(DbService);
  private readonly deletion = inject(ElementDeletion);
  private readonly names = inject(PlaceNames);
  private readonly navParams = inject(ParametersService);
  private readonly objects = inject(ObjectCache);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly steps = inject(Back);
  private readonly sync = inject(ObjectSync);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);
  private readonly unclear = inject(UnclearAnswers);
  private readonly upload = inject(ObjectUpload);

  /**
   * herunterladen() leads to 'auswahl' and editObjekt() to 'objektedit'; backtoListe() returns to
   * 'liste', as does a reload that finds the object on the card gone.
   */
  protected readonly modus = signal<'liste' | 'auswahl' | 'objektedit'>('liste');
  /**
   * Undefined means not read yet. `out` and `atRest` are empty then too, so `loaded` is what tells
   * a pending read from an empty device.
   */
  private readonly objekte = signal<readonly Shown[] | undefined>(undefined);
  protected readonly loaded = computed(() => !!this.objekte());
  protected readonly out = computed(() =>
    (this.objekte() ?? []).filter(({ in_bearbeitung }) => in_bearbeitung === 1),
  );
  /**
   * The exact opposite of `out`: an object is in one of the two, and values other than 1, null
   * included, count as at rest.
   */
  protected readonly atRest = computed(() =>
    (this.objekte() ?? []).filter(({ in_bearbeitung }) => in_bearbeitung !== 1),
  );
  protected readonly InBearbeitungObjekte = computed(() => this.out().length);
  /**
   * Templates see members of the class alone, so the imported limit is passed on here.
   */
  protected readonly MaximalObjekte = MaximalObjekte;
  protected readonly inBearbeitung = computed(() => this.out().map((objekt) => this.row(objekt)));

  /** The demo user uploads nothing. */
  protected readonly uploads = !isDemo(inject(Store));
  /** The chosen object; 0 for none. */
  protected readonly objekttoupload = signal(0);
  /** The ids of objects with work that has to go up before they can be taken out. */
  protected readonly objekthatinfo = signal<ReadonlySet<number>>(new Set());
  /** The object on the card. */
  protected readonly currentObjektId = signal(0);
  /**
   * Objects in the shape of a place. An object is its own place, so `objekt_id` repeats `id`.
   */
  protected readonly places = computed(() =>
    this.out().map(({ id, online_id, kurzname, bilder }) => ({
      id,
      online_id,
      objekt_id: id,
      name: kurzname,
      bilder,
    })),
  );

  constructor() {
    void this.loadObjekte();
    void inject(Locks).endLeft();
    // what happened on other pages may have ended its data collection
    onViewEntered(() => this.loadObjekte());
    // Reads first, so that the list already knows the object when its card opens.
    onChosenOut(async ({ record_id }) => {
      await this.loadObjekte();
      this.editObjekt(record_id);
    });
  }

  /** After every change of an object, also after uploads that failed: new objects get other ids. */
  protected async loadObjekte(): Promise<void> {
    // Everything computed from `objekte` is fresh after this line, and the checks below rely on
    // that.
    this.objekte.set(await this.unclear.told('objekte', await loadObjekte(this.db)));
    const isOut = (chosen: number) => this.out().some(({ id }) => id === chosen);
    // If 5 was chosen and only 1 and 2 are still out, the choice falls back to 0.
    if (!isOut(this.objekttoupload())) this.objekttoupload.set(0);
    // Only the card is closed here. A reload during 'auswahl' leaves that mode alone, so choosing
    // isn't interrupted.
    if (this.modus() === 'objektedit' && !isOut(this.currentObjektId())) this.modus.set('liste');
  }

  protected async herunterladen(): Promise<void> {
    if (this.road.busy()) return;
    const waiting = await this.checkOut.prepare();
    // An empty set passes this check, as it is truthy: nothing has to go up first, and the choice
    // still opens.
    if (!waiting) return;
    // Set before the mode changes, so the selection has the ids from its first rendering.
    this.objekthatinfo.set(waiting);
    this.modus.set('auswahl');
  }

  protected async herunterladenreal(objekte: readonly DaObjekt[]): Promise<void> {
    // When the check-out doesn't succeed, the selection stays open with its ticks.
    if (!(await this.checkOut.checkOut(objekte))) return;
    // Reads before going back, so the list shows the new objects at once.
    await this.loadObjekte();
    this.backtoListe();
  }

  protected async hochladen(): Promise<void> {
    const id = await this.upload.upload(this.objekttoupload());
    // one that stayed goes up with one more tap
    this.objekttoupload.set(id);
    // Has to follow the line above: the reload checks the new choice and resets it if that object
    // isn't out any more.
    await this.loadObjekte();
  }

  protected async synchronisieren(): Promise<void> {
    if (this.road.busy()) return;
    await this.sync.synchronisieren();
    // Runs whatever the sync came to, as its result isn't looked at.
    await this.loadObjekte();
  }

  protected async saveObjekt(): Promise<void> {
    if (this.road.busy()) return;
    const oname = await this.names.ask('objekte');
    // An empty answer ends it without a write. The new object is created with the id of the
    // current user.
    if (oname) await this.store(() => createObjekt(this.db, oname, this.tools.userId()));
  }

  /**
   * Takes the row as displayed, so `title` is the `kurzname` that row() put there.
   */
  protected async delObjekt({ id, title }: EntryRow): Promise<void> {
    if (this.road.busy()) return;
    const question = ['DA.OBJECTS.message7'];
    // Contents are asked from the database, because this page loads objects without their
    // buildings; if there are some, a second sentence warns about them.
    if (await hasContents(this.db, id)) question.push('DA.OBJECTS.below');
    const texts = question.map((key) => this.translate.instant(key, { n: escapeText(title) }));
    texts.push(await entriesLost(this.db, this.translate, { objekte: [id] }));
    // The last text may be empty, and trim() removes the space that joining then leaves. Nothing
    // is deleted without a yes.
    if (await this.overlays.confirm(texts.join(' ').trim()))
      await this.store(() => this.deletion.deletePlaces({ objekte: [id] }));
  }

  protected editObjekt(id: number): void {
    if (this.road.busy()) return;
    // The id comes first, so the card never opens on the object shown before.
    this.currentObjektId.set(id);
    this.modus.set('objektedit');
  }

  protected async objektChanged(): Promise<void> {
    // loadObjekte() renews just this page's signal. The cache is shared, so names and objects
    // there have to be read again too.
    await this.objects.getObjekteArray();
    await this.loadObjekte();
  }

  protected loadpagegeb(): Promise<void> {
    const objektid = this.currentObjektId();
    // The buildings page reads this parameter under the same key, `objektid`. It is set in the
    // callback, so leaveFor() decides when it takes effect.
    return this.steps.leaveFor('DaGebaeudePage', () => this.navParams.setParams({ objektid }));
  }

  protected backtoListe(): void {
    // Coming back from the selection also clears what was marked for upload.
    this.objekttoupload.set(0);
    this.modus.set('liste');
  }

  private async store(change: () => Promise<void>): Promise<void> {
    // A failed write leaves cache and list untouched.
    if (await this.overlays.storing(change)) await this.objektChanged();
  }

  private row({ id, online_id, kurzname, unclear }: Shown): EntryRow {
    // An `online_id` of 0 marks an object the server hasn't given an id: it gets the line 'new'.
    // With 17 there is no line.
    const lines = online_id ? [] : [{ text: this.translate.instant('DA.OBJECTS.new') }];
    return { id, online_id, title: kurzname, lines, unclear, selected: false };
  }
}
