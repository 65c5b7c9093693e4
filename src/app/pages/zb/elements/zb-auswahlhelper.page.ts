import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  type OnInit,
  signal,
} from '@angular/core';
import { IonButton, IonCheckbox, IonSearchbar, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { DialogFrameComponent } from '../../../components/dialog/dialog-frame.component';
import { DialogRef } from '../../../components/dialog/dialog-ref';
import { ChoiceFieldComponent } from '../../../components/fields/choice-field.component';
import { SuchListeComponent } from '../../../components/select/such-liste.component';
import { Back } from '../../../services/back/back.service';
import { DbService } from '../../../services/db/db.service';
import { escapeText } from '../../../services/formats/text';
import { IonicNamesDirective } from '../../../services/language/ionic-names.directive';
import { sortItems } from '../../../services/lists/lists';
import { type Choice, type Id, type ListRow, searchGroups } from '../../../services/lists/search';
import { log } from '../../../services/log';
import {
  allInBuildings,
  firstBuilding,
  getAnlagen,
  getGebaeude,
  getRaume,
  type Group,
  type ListedPlace,
} from '../../../services/places/groups';
import { OverlaysService } from '../../../services/screen/overlays.service';

interface Chosen {
  /** In the order in which they were listed. */
  readonly itemList: readonly number[];
}

const placesIn = (rows: readonly ListRow[]) =>
  rows.filter(({ header }) => !header).map(({ id }) => Number(id));

/** Closes with rooms or installations of a building that an assessment doesn't have yet. */
@Component({
  selector: 'app-zb-auswahlhelper',
  imports: [
    ChoiceFieldComponent,
    DialogFrameComponent,
    IonButton,
    IonCheckbox,
    IonicNamesDirective,
    IonSearchbar,
    IonToolbar,
    SuchListeComponent,
    TranslatePipe,
  ],
  templateUrl: './zb-auswahlhelper.page.html',
  styleUrl: './zb-auswahlhelper.page.css',
})
export class ZbAuswahlhelperPage implements OnInit {
  readonly dialog = inject<DialogRef<Chosen>>(DialogRef);
  private readonly db = inject(DbService);
  private readonly overlays = inject(OverlaysService);
  private readonly steps = inject(Back);

  /** "raum" or "anlage". */
  readonly typ = input('');
  readonly objekt_id = input(0);
  /** The building to begin with. */
  readonly gebid = input(0);
  /** The elements of the assessment, which are not offered. */
  readonly aktuelle_ids = input<readonly number[]>([]);

  protected readonly isRoom = computed(() => this.typ() === 'raum');
  /** There is nothing to choose without a building. */
  protected readonly needsBuilding = linkedSignal(this.isRoom);
  protected readonly gebaeude = signal<readonly Choice[]>([]);
  /** 0 for installations in no building. */
  protected readonly geb_id = signal(0);
  /** Floors with rooms, or categories with installations, once they are read. */
  private readonly groups = signal<readonly Group<ListedPlace>[] | undefined>(undefined);
  private readonly getItems = computed(() => searchGroups(this.groups() ?? []));
  protected readonly searchTerm = signal('');
  protected readonly rows = computed(() => this.getItems()(this.searchTerm()));

  protected readonly selected = signal<ReadonlySet<Id>>(new Set());
  private readonly all = computed(() => placesIn(this.getItems()('')));
  private readonly found = computed(() => placesIn(this.rows()));
  protected readonly checkalle = computed(
    () => this.found().length > 0 && this.found().every((id) => this.selected().has(id)),
  );
  /** Why there is nothing to choose: key of the text. */
  protected readonly nothing = computed(() => {
    if (this.needsBuilding() && !this.geb_id()) return 'GENERAL.FM.plaseselectbuilding';
    return this.groups() && !this.all().length ? 'ZB.nothingleft' : '';
  });

  constructor() {
    this.dialog.unsaved = () => this.selected().size > 0;
  }

  async ngOnInit(): Promise<void> {
    await this.told(async () => {
      const buildings = await getGebaeude(this.db, this.objekt_id());
      this.gebaeude.set(buildings.map(({ id, bezeichnung: name }) => ({ id, name })));
      this.geb_id.set(firstBuilding(buildings, this.gebid()));
      if (!this.isRoom()) this.needsBuilding.set(await allInBuildings(this.db, this.objekt_id()));
      if (this.geb_id() || !this.needsBuilding()) await this.load();
    });
  }

  /** What was chosen in one building doesn't go along to the next. */
  protected async changeGeb(id: number): Promise<void> {
    if (!(await this.steps.mayClose(this.dialog))) return;
    this.geb_id.set(id);
    await this.told(() => this.load());
  }

  private async load(): Promise<void> {
    this.selected.set(new Set());
    this.groups.set(undefined);
    const geb_id = this.geb_id();
    const offered = { without: this.aktuelle_ids(), archived: false } as const;
    const groups = this.isRoom()
      ? await getRaume(this.db, geb_id, offered)
      : await getAnlagen(this.db, this.objekt_id(), { geb_id, ...offered });
    // Another building may be chosen by now.
    if (this.geb_id() === geb_id) this.groups.set(sortItems(groups, 'text', true));
  }

  protected toggle(id: Id): void {
    const selected = new Set(this.selected());
    if (!selected.delete(id)) selected.add(id);
    this.selected.set(selected);
  }

  /** Not those that the search hides: what has joined can't leave again. */
  protected checkall(checked: boolean): void {
    const selected = new Set(this.selected());
    for (const id of this.found()) {
      if (checked) selected.add(id);
      else selected.delete(id);
    }
    this.selected.set(selected);
  }

  protected closeModal(): void {
    this.dialog.close({ itemList: this.all().filter((id) => this.selected().has(id)) });
  }

  private async told(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      log('ZbAuswahlhelper', error);
      await this.overlays.presentAlert(escapeText(error));
    }
  }
}
