/*
 * Builds a page with a two-level tree: installations at the root and their components beneath.
 * Reading, filtering by place and deleting are left to BuildingList, which gets loadElemente as
 * its reader when the page is constructed. Adding, copying and editing go to the DaFormsComponent
 * in the template. What stays here is the set of unfolded installations, the button tables for
 * both levels and the creation of a building. Creating an installation or building stops early
 * while the upload road is busy.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonSearchbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  addCircleOutline,
  businessOutline,
  copyOutline,
  pencilOutline,
  trashOutline,
} from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DbService } from '../../../services/db/db.service';
import { escapeText } from '../../../services/formats/text';
import { IonicNamesDirective } from '../../../services/language/ionic-names.directive';
import { createBuilding } from '../../../services/places/create';
import { PlaceNames } from '../../../services/places/names.service';
import { OverlaysService } from '../../../services/screen/overlays.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { ListFrameComponent } from '../../list/list-frame.component';
import { BuildingList, isNew } from '../building/building-list.service';
import { ListFilterComponent } from '../building/list-filter.component';
import { type TreeButton, TreeListComponent } from '../building/tree-list.component';
import { DaFormsComponent } from '../forms/da-forms.component';
import { onObjectsChanged } from '../objects-changed';
import { type Anlage, type Bauteil, type Elemente, loadElemente } from './daanlagen-data';

addIcons({ addCircleOutline, businessOutline, copyOutline, pencilOutline, trashOutline });

/** The installations of an object that is out for data collection, with their components. */
@Component({
  selector: 'app-daanlagen',
  imports: [
    BarButtonComponent,
    DaFormsComponent,
    IonicNamesDirective,
    IonSearchbar,
    ListFilterComponent,
    ListFrameComponent,
    TranslatePipe,
    TreeListComponent,
  ],
  templateUrl: './daanlagen.page.html',
  styleUrl: './daanlagen.page.css',
  providers: [BuildingList],
})
export class DaanlagenPage {
  private readonly db = inject(DbService);
  private readonly names = inject(PlaceNames);
  private readonly overlays = inject(OverlaysService);
  private readonly road = inject(UploadRoad);
  /**
   * Provided by this component, so the list state lives and ends with the page. The type argument
   * is written out because the class token doesn't carry one.
   */
  protected readonly list = inject<BuildingList<Elemente>>(BuildingList);
  /**
   * A required view child throws when read before the view exists, so it is read inside callbacks
   * and methods, not while the fields are set up.
   */
  protected readonly forms = viewChild.required(DaFormsComponent);

  /** What is looked for will be in a building. */
  protected readonly elsewhere = computed(
    () => !this.list.where().geb_id && this.list.gebaeude().length > 0,
  );
  /**
   * Ids of the unfolded installations. The set is replaced, not mutated: a signal compares by
   * identity and wouldn't notice an add().
   */
  protected readonly open = signal<ReadonlySet<number>>(new Set());
  /**
   * The delete entry depends on isNew; the other three have no condition.
   */
  protected readonly anlageButtons: readonly TreeButton<Anlage>[] = [
    {
      icon: 'trash-outline',
      label: 'GENERAL.BUTTONS.delete',
      when: isNew,
      do: (anlage) => this.delAnlage(anlage),
    },
    {
      icon: 'copy-outline',
      label: 'DA.copy',
      do: ({ id, name }) => this.forms().copy('anlagen', id, name),
    },
    {
      icon: 'pencil-outline',
      label: 'ANLAGEN.titel.editunit',
      do: ({ id }) => this.forms().edit('anlagen', id),
    },
    {
      icon: 'add-circle-outline',
      label: 'ANLAGEN.addcomponent',
      do: (anlage) => this.createBauteil(anlage),
    },
  ];
  protected readonly bauteilButtons: readonly TreeButton<Bauteil>[] = [
    {
      icon: 'trash-outline',
      label: 'GENERAL.BUTTONS.delete',
      when: isNew,
      do: (bauteil) => this.delBauteil(bauteil),
    },
    {
      icon: 'copy-outline',
      label: 'DA.copy',
      do: ({ id, name }) => this.forms().copy('teile', id, name),
    },
  ];

  constructor() {
    // A constructor can't wait, so the first load runs on while the view is built.
    void this.list.start({
      root: 'techstruktur_din276_id',
      // Called with the place that the list is filtered by; its result is what `categorized` takes
      // the installations from.
      read: (where) => loadElemente(this.db, where),
      categorized: ({ anlagen }) => anlagen,
    });
    // As long as the list has no objects yet, a change starts no second load.
    onObjectsChanged(() => this.list.objekte() && this.list.load());
  }

  protected async createAnlage(): Promise<void> {
    if (this.road.busy()) return;
    // Comes back empty when no place was settled; then no form opens.
    const where = await this.list.whereNew();
    if (where) await this.forms().addAnlage(where);
  }

  /** The new building is chosen. */
  protected async addGebaeude(): Promise<void> {
    if (this.road.busy()) return;
    const bezeichnung = await this.names.ask('gebaeude');
    if (!bezeichnung) return;
    // Read after the question, so the object is the one that holds when the name is confirmed.
    const { objekt_id } = this.list.where();
    // until it is there, something new would still be made in the one before
    let id = 0;
    // storing() is used only for whether the work succeeded, so the new id gets out through the
    // outer variable. By the time chooseGebaeude() reads it, it is no longer 0.
    const create = async () => (id = await createBuilding(this.db, { objekt_id, bezeichnung }));
    if (await this.overlays.storing(create)) await this.list.chooseGebaeude(id);
  }

  /** Its installation is open when the list is seen again. */
  private createBauteil({ id }: Anlage): Promise<void> {
    // With 3 open and a component added to 7, the new set holds 3 and 7; if 7 was open already,
    // nothing is added.
    this.open.update((open) => new Set(open).add(id));
    return this.forms().addBauteil(id);
  }

  private delAnlage({ id, name }: Anlage): Promise<void> {
    // Keys must match the placeholder in the translated text: `a` here, `info` in the message for
    // components.
    const named = { a: escapeText(name) };
    return this.list.delete('ANLAGEN.message16', named, { anlagen: [id] });
  }

  private delBauteil({ id, name }: Bauteil): Promise<void> {
    const named = { info: escapeText(name) };
    return this.list.delete('ANLAGEN.message10', named, { teile: [id] });
  }
}
