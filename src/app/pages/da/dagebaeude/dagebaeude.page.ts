/*
 * Shows the buildings of one object and the floors of the building on the card. load() fetches the
 * buildings and floors of the objects that are out in one go, and computed signals cut out what
 * belongs to the current object and building, so another choice needs no new query. New buildings,
 * new floors and deletions run through change(), which reloads once storing has succeeded. A
 * building chosen from outside has to wait for start(), or the first load could undo it.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircleOutline, layersOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { Store } from '../../../platform/store';
import { DbService } from '../../../services/db/db.service';
import { ElementDeletion } from '../../../services/elements/delete.service';
import { entriesLost, type Places } from '../../../services/elements/entries-lost';
import { escapeText } from '../../../services/formats/text';
import type { Choice } from '../../../services/lists/search';
import { createBuilding, createFloor } from '../../../services/places/create';
import { PlaceNames } from '../../../services/places/names.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { ParametersService } from '../../../services/state/parameters.service';
import { ToolsService } from '../../../services/state/tools.service';
import { UnclearAnswers } from '../../../services/transfer/before/unclear-answers.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { ListFrameComponent } from '../../list/list-frame.component';
import { EntryRowComponent } from '../../list/rows/entry-row.component';
import type { EntryRow } from '../../list/rows/rows';
import { activeObject, offeredObjects } from '../active-object';
import { PlaceCardComponent } from '../forms/place-card.component';
import { onChosenOut } from '../chosen-out';
import { ObjectChoiceComponent } from '../object-choice.component';
import { onObjectsChanged } from '../objects-changed';
import { type Etage, type Gebaeude, loadEtagen, loadGebaeude } from './gebaeude-data';

addIcons({ addCircleOutline, layersOutline });

/** The buildings of an object that is out for data collection, each with its floors. */
@Component({
  selector: 'app-dagebaeude',
  imports: [
    BarButtonComponent,
    EntryRowComponent,
    ListFrameComponent,
    ObjectChoiceComponent,
    PlaceCardComponent,
    TranslatePipe,
  ],
  templateUrl: './dagebaeude.page.html',
  styleUrl: './dagebaeude.page.css',
})
export class DagebaeudePage {
  private readonly db = inject(DbService);
  private readonly deletion = inject(ElementDeletion);
  private readonly names = inject(PlaceNames);
  private readonly navParams = inject(ParametersService);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  private readonly store = inject(Store);
  private readonly tools = inject(ToolsService);
  private readonly translate = inject(TranslateService);
  private readonly unclear = inject(UnclearAnswers);

  /**
   * Undefined until the first load is through, which also tells the constructor's callback whether
   * a reload makes sense yet.
   */
  protected readonly objekte = signal<readonly Choice[] | undefined>(undefined);
  /** Chosen here it holds for this page alone. */
  protected readonly currentObjektId = signal(0);
  private readonly alleGebaeude = signal<readonly Gebaeude[]>([]);
  protected readonly geb = computed(() =>
    this.alleGebaeude().filter(({ objekt_id }) => objekt_id === this.currentObjektId()),
  );
  /** The building on the card; 0 for none. */
  protected readonly currentGebId = signal(0);
  private readonly alleEtagen = signal<readonly Etage[]>([]);
  protected readonly etagen = computed(() => this.floorsOf(this.currentGebId()));
  /**
   * Makes the function at the end of the file reachable from the template.
   */
  protected readonly row = row;

  constructor() {
    // The promise is kept so that a choice from outside can wait for it.
    const started = this.start();
    // Before the first load is done there is nothing to refresh; start() reads by itself.
    onObjectsChanged(() => this.objekte() && this.load());
    onChosenOut(async ({ record_id, where }) => {
      // Without this wait start() could set its own object afterwards, and the load would then put
      // the building back to 0.
      await started;
      this.currentObjektId.set(where.objekt_id);
      this.editGeb(record_id);
    });
  }

  private async start(): Promise<void> {
    // A missing or non-numeric parameter gives NaN and so 0; '12' gives 12.
    const wanted = Number(this.navParams.getParam('objektid')) || 0;
    // Has to come before the load, which checks whether this object is still offered.
    this.currentObjektId.set(await activeObject(this.db, this.store, this.tools, wanted));
    await this.load();
  }

  /** After every change of a building or floor. */
  protected async load(): Promise<void> {
    const objekte = await offeredObjects(this.db);
    this.alleGebaeude.set(await this.unclear.told('gebaeude', await loadGebaeude(this.db)));
    this.alleEtagen.set(await this.unclear.told('raeume', await loadEtagen(this.db)));
    // The current object may have left data collection. With 1 and 2 offered and 3 current,
    // another is looked for, this time without a wanted id.
    if (!objekte.some(({ id }) => id === this.currentObjektId()))
      this.currentObjektId.set(await activeObject(this.db, this.store, this.tools));
    // Runs after the object is settled, because geb() depends on it. If building 10 is on the card
    // and the object changes to one with buildings 20 and 21, the card is emptied.
    if (!this.geb().some(({ id }) => id === this.currentGebId())) this.currentGebId.set(0);
    // Set last: once it is defined, buildings, floors and both choices already fit together.
    this.objekte.set(objekte);
  }

  protected editGeb(id: number): void {
    // A tap during an upload is ignored and the card stays on its building.
    if (!this.road.busy()) this.currentGebId.set(id);
  }

  protected async saveGeb(): Promise<void> {
    if (this.road.busy()) return;
    const bezeichnung = await this.names.ask('gebaeude');
    if (!bezeichnung) return;
    // Taken after the question was answered, then fixed for the write.
    const objekt_id = this.currentObjektId();
    await this.change(() => createBuilding(this.db, { objekt_id, bezeichnung }));
  }

  protected async saveEtage(): Promise<void> {
    const bezeichnung = await this.names.ask('etagen');
    if (!bezeichnung) return;
    // A floor belongs to the building on the card, so one has to be chosen before this is called.
    const place = { objekt_id: this.currentObjektId(), gebaeude: this.currentGebId() };
    await this.change(() => createFloor(this.db, { ...place, bezeichnung }));
  }

  protected async editEtage(floor: Etage): Promise<void> {
    // Renaming does its own storing, so this doesn't go through change(); a rename that didn't
    // happen causes no reload.
    if (await this.names.rename('etagen', floor)) await this.load();
  }

  protected async delGeb({ id, name }: Gebaeude): Promise<void> {
    if (this.road.busy()) return;
    const question = ['DA.BUILDINGS.message1'];
    // Floors are looked up among the loaded ones, without a query; if there are some, a second
    // sentence warns about them.
    if (this.floorsOf(id).length) question.push('DA.BUILDINGS.below');
    await this.delete(question, name, { gebaeude: [id] });
  }

  protected delEtage({ id, name }: Etage): Promise<void> {
    return this.delete(['RAEUME.message12'], name, { raeume: [id] });
  }

  /**
   * Shared by buildings and floors: asks first, with the entries that would be lost, and deletes
   * after a yes. `places` serves both the warning and the deletion, so they speak of the same
   * records.
   */
  private async delete(
    question: readonly string[],
    name: string,
    places: Partial<Places>,
  ): Promise<void> {
    const b = escapeText(name);
    const texts = question.map((key) => this.translate.instant(key, { b }));
    texts.push(await entriesLost(this.db, this.translate, places));
    // If entriesLost() yields an empty text, joining leaves a space at the end, which trim() takes
    // off.
    if (await this.overlays.confirm(texts.join(' ').trim()))
      await this.change(() => this.deletion.deletePlaces(places));
  }

  private async change(work: () => Promise<unknown>): Promise<void> {
    // After a failed write the lists stay as they were.
    if (await this.overlays.storing(work)) await this.load();
  }

  private floorsOf(building: number): readonly Etage[] {
    // Floors without a building have null here and match no id.
    return this.alleEtagen().filter(({ gebaeude }) => gebaeude === building);
  }
}

/**
 * Fits buildings and floors alike, since it uses just the fields both have. `selected` is fixed to
 * false.
 */
function row({ id, online_id, name, unclear }: Gebaeude | Etage): EntryRow {
  return { id, online_id, title: name, lines: [], unclear, selected: false };
}
