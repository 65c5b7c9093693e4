/*
 * Shows the floors and rooms of one building as a tree, where they can be added, renamed, copied
 * and deleted. BuildingList holds what loadElemente has read, the chosen place and the filters;
 * etagen is derived from these, so another load is what brings a stored change into view. A
 * floor's name is asked for and stored from here, deleting goes through the list, and the forms
 * and copies of rooms are left to DaFormsComponent.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonSearchbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import {
  addCircleOutline,
  copyOutline,
  layersOutline,
  pencilOutline,
  trashOutline,
} from 'ionicons/icons';

import { BarButtonComponent } from '../../../components/bar/bar-button.component';
import { DbService } from '../../../services/db/db.service';
import { escapeText } from '../../../services/formats/text';
import { IonicNamesDirective } from '../../../services/language/ionic-names.directive';
import { createFloor } from '../../../services/places/create';
import { PlaceNames } from '../../../services/places/names.service';
import { UploadRoad } from '../../../services/transfer/upload/upload-road.service';
import { ListFrameComponent } from '../../list/list-frame.component';
import { BuildingList, isNew } from '../building/building-list.service';
import { ListFilterComponent } from '../building/list-filter.component';
import { byGroup } from '../building/tree-lines';
import { type TreeButton, TreeListComponent } from '../building/tree-list.component';
import { DaFormsComponent } from '../forms/da-forms.component';
import { onObjectsChanged } from '../objects-changed';
import { type Elemente, type Etage, loadElemente, type Raum } from './daraume-data';

addIcons({ addCircleOutline, copyOutline, layersOutline, pencilOutline, trashOutline });

/** The floors of an object that is out for data collection, with their rooms. */
@Component({
  selector: 'app-daraume',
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
  templateUrl: './daraume.page.html',
  providers: [BuildingList],
})
export class DaraumePage {
  private readonly db = inject(DbService);
  private readonly names = inject(PlaceNames);
  private readonly road = inject(UploadRoad);
  protected readonly list = inject<BuildingList<Elemente>>(BuildingList);
  protected readonly forms = viewChild.required(DaFormsComponent);
  private readonly tree = viewChild<TreeListComponent<Etage, Raum>>(TreeListComponent);

  /** Each with the number of its rooms that search and filters leave: it may be closed. */
  protected readonly etagen = computed(() => {
    const { etagen = [], raeume = [] } = this.list.elemente() ?? {};
    // Without a row test every room counts. If floor 11 has rooms 12 and 13 and the search leaves
    // only 12, its count is 1; a floor with no room left is missing from the map and gets 0.
    const passes = this.list.treeFilter()?.row ?? (() => true);
    const found = byGroup(raeume.filter(passes));
    return etagen.map((etage) => ({ ...etage, count: found.get(etage.id)?.length ?? 0 }));
  });
  protected readonly open = signal<ReadonlySet<number>>(new Set());
  protected readonly etageButtons: readonly TreeButton<Etage>[] = [
    {
      icon: 'trash-outline',
      label: 'GENERAL.BUTTONS.delete',
      when: isNew,
      do: (etage) => this.delEtage(etage),
    },
    { icon: 'pencil-outline', label: 'RAEUME.editfloor', do: (etage) => this.editEtage(etage) },
    { icon: 'add-circle-outline', label: 'RAEUME.add', do: (etage) => this.createRaum(etage) },
  ];
  protected readonly raumButtons: readonly TreeButton<Raum>[] = [
    {
      icon: 'trash-outline',
      label: 'GENERAL.BUTTONS.delete',
      when: isNew,
      do: (raum) => this.delRaum(raum),
    },
    {
      icon: 'copy-outline',
      label: 'DA.copy',
      do: ({ id, name }) => this.forms().copy('raeume', id, name),
    },
  ];

  constructor() {
    void this.list.start({
      root: 'techstruktur_din277_id',
      read: ({ geb_id }) => loadElemente(this.db, geb_id),
      categorized: ({ raeume }) => raeume,
    });
    // A change that comes before the list has its objects is passed over, as there is nothing to
    // read again yet.
    onObjectsChanged(() => this.list.objekte() && this.list.load());
  }

  protected async addEtage(): Promise<void> {
    if (this.road.busy()) return;
    const name = await this.names.ask('etagen');
    if (!name) return;
    // The place is read after the question has been answered, so the floor goes into the building
    // that is chosen by then.
    const { objekt_id, geb_id: gebaeude } = this.list.where();
    const id = await createFloor(this.db, { objekt_id, gebaeude, bezeichnung: name });
    await this.list.load();
    // Comes after the load, so that etagen already holds the floor that the tree is to show. The
    // object has the shape that loadElemente gives: the id twice, and online_id 0 for a floor the
    // server doesn't know.
    this.tree()?.show({ id, etage_id: id, online_id: 0, name });
  }

  private async editEtage(etage: Etage): Promise<void> {
    if (this.road.busy()) return;
    if (await this.names.rename('etagen', etage)) await this.list.load();
  }

  private delEtage({ id, name }: Etage): Promise<void> {
    const named = { b: escapeText(name) };
    // Floors and rooms share the table vrk_raumbuch, so a floor is deleted under raeume as well.
    // Its name is escaped because it becomes part of the question's text.
    return this.list.delete('RAEUME.message12', named, { raeume: [id] });
  }

  /** Its floor is open when the list is seen again. */
  private createRaum({ id }: Etage): Promise<void> {
    // The signal compares by identity, so the set is replaced: adding to the old one would notify
    // nobody.
    this.open.update((open) => new Set(open).add(id));
    // etage_id stands last, so the tapped floor wins over one that the list's place may name.
    return this.forms().addRaum({ ...this.list.where(), etage_id: id });
  }

  private delRaum({ id, name }: Raum): Promise<void> {
    // the question has no blank before the name
    const named = { b: ` ${escapeText(name)}` };
    return this.list.delete('RAEUME.deleteroom', named, { raeume: [id] });
  }
}
