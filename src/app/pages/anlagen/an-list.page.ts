import { Component, computed, inject, resource, signal, viewChild } from '@angular/core';
import { IonInput } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cubeOutline } from 'ionicons/icons';

import { BarButtonComponent } from '../../components/bar/bar-button.component';
import { ChoiceFieldComponent } from '../../components/fields/choice-field.component';
import { loadCategories } from '../../components/places/category-tree';
import { roomWithCode } from '../../services/codes/stored-codes';
import { LabelPrinter } from '../../services/labels/label-printer.service';
import { ObjectCache } from '../../services/places/objects';
import { ConfigurationService } from '../../services/state/configuration.service';
import { onChosen } from '../../services/unfinished/unfinished.service';
import { ListCardComponent } from '../list/list-card.component';
import { newRecord, type OpenedRecord, openRecord } from '../register/record-data';
import { RecordFormComponent } from '../register/record-form.component';
import type { RegisterLists } from '../register/record-view';
import { RegisterBarComponent } from '../register/register-bar.component';
import { RegisterPage } from '../register/register-page';
import { RegisterSearchComponent } from '../register/register-search.component';
import {
  type AnlagenSearch,
  changedAnlagen,
  costCentres,
  findAnlagen,
  recordsWithCode,
  usedCategories,
} from './anlagen-data';
import { BauteileComponent } from './bauteile.component';
import { ANLAGE, BAUTEIL } from './kinds';
import { TermineComponent } from './termine.component';

addIcons({ cubeOutline });

/** The register of installations and their components. */
@Component({
  selector: 'app-an-liste',
  imports: [
    BarButtonComponent,
    BauteileComponent,
    ChoiceFieldComponent,
    IonInput,
    ListCardComponent,
    RecordFormComponent,
    RegisterBarComponent,
    RegisterSearchComponent,
    TermineComponent,
    TranslatePipe,
  ],
  templateUrl: './an-list.page.html',
  providers: [LabelPrinter],
})
export class AnListePage extends RegisterPage {
  private readonly configuration = inject(ConfigurationService);
  private readonly objects = inject(ObjectCache);
  private readonly bauteile = viewChild(BauteileComponent);

  protected readonly kind = ANLAGE;
  protected readonly BAUTEIL = BAUTEIL;
  protected readonly deleteQuestion = 'ANLAGEN.message7';

  protected readonly filter = signal<AnlagenSearch>({
    objekt_id: 0,
    geb_id: 0,
    name: '',
    lvpos: '',
    tech_id: 0,
  });
  /** The component in the form over that of its installation. */
  protected readonly bauteil = signal<OpenedRecord | undefined>(undefined);

  /** The same while a name is typed, or every letter would read the categories again. */
  private readonly filteredPlace = computed(
    () => {
      const { objekt_id, geb_id } = this.filter();
      return this.searching() && objekt_id ? { objekt_id, geb_id } : undefined;
    },
    { equal: (a, b) => a?.objekt_id === b?.objekt_id && a?.geb_id === b?.geb_id },
  );
  private readonly used = resource({
    params: () => this.filteredPlace(),
    loader: ({ params }) => usedCategories(this.db, params),
  });
  protected readonly kategorienfilter = computed(() => {
    const used = this.used.value();
    const all = this.lists()?.kategorien ?? [];
    return all.filter(({ id, level }) => level === 3 && used?.has(id));
  });

  constructor() {
    super();
    onChosen(async ({ kind, record_id: id, where: { anlage_id } }) => {
      if (kind === 'anlagen') return id ? this.getElement(id) : this.addElement();
      if (!anlage_id) return this.tell('REGISTER.norecord');
      // a component lies over its installation
      if (!(await this.getElement(anlage_id))) return undefined;
      return id ? this.editBauteil(id, anlage_id) : this.createBauteil(anlage_id);
    });
  }

  protected readElemente = () => changedAnlagen(this.db);

  protected async readLists(): Promise<RegisterLists> {
    const root = Number.parseInt(this.configuration.getConfvalue('techstruktur_din276_id')) || 0;
    return {
      objekte: this.objects.getObjekteRechte('anlagen'),
      kategorien: await loadCategories(this.db, root),
      choices: { ks: await costCentres(this.db) },
    };
  }

  protected override search(): void {
    this.filter.update((filter) => ({ ...filter, tech_id: 0 }));
    super.search();
  }

  /** Another place has other categories. */
  protected changeFilter(filter: AnlagenSearch): void {
    const { objekt_id, geb_id } = this.filter();
    const moved = filter.objekt_id !== objekt_id || filter.geb_id !== geb_id;
    this.filter.set(moved ? { ...filter, tech_id: 0 } : filter);
  }

  protected async getAnlagen(): Promise<void> {
    const missing = this.translate.instant('GENERAL.GENERAL.nothere');
    this.results.set(await findAnlagen(this.db, this.filter(), missing));
  }

  /** Opens the installation, else the component, that carries a scanned code. */
  protected async scan(): Promise<void> {
    const code = await this.codes.scan();
    if (!code) return;
    const { anlagen, teile } = await recordsWithCode(this.db, code);
    const [anlage] = anlagen;
    const [teil] = teile;
    if (anlagen.length > 1) await this.tell('ANLAGEN.message20');
    else if (anlage) await this.getElement(anlage.id, true);
    else if (teile.length > 1) await this.tell('ANLAGEN.message21');
    else if (!teil) await this.tell('ANLAGEN.barcodenotfount', 'info');
    else {
      // The component itself opens when it is as the server has it, otherwise its installation alone.
      const state = await this.getElement(teil.anlage_id);
      if ((state === 'free' || state === 'inUse') && !teil.changed)
        await this.editBauteil(teil.id, teil.anlage_id);
    }
  }

  /** Places a new installation in the room whose label is scanned. */
  protected async scanraum(): Promise<void> {
    const code = await this.codes.scan();
    if (!code) return;
    const room = await roomWithCode(this.db, code);
    if (!room) return this.tell('ANLAGEN.barcodenotfound', 'info');
    const { id: raum_id, geschoss: etage_id, gebaeude, objekt_id } = room;
    this.form()?.place.set({ objekt_id, geb_id: gebaeude ?? 0, etage_id, raum_id });
  }

  protected async createBauteil(anlage_id: number): Promise<void> {
    const anlage = await this.ownerOf(anlage_id);
    if (anlage) this.bauteil.set(newRecord(BAUTEIL, anlage.place, anlage.given));
  }

  /** A component without a category has that of its installation. */
  protected async editBauteil(id: number, anlage_id: number): Promise<void> {
    const anlage = await this.ownerOf(anlage_id);
    const found = anlage && (await openRecord(this.db, BAUTEIL, id, anlage.place));
    if (!found) return this.tell('REGISTER.gone');
    const tech_id = found.record.tech_id || anlage.given.tech_id;
    this.bauteil.set({ ...found, record: { ...found.record, tech_id } });
  }

  protected override async formChanged(): Promise<void> {
    this.bauteile()?.reload();
    await super.formChanged();
  }

  private async ownerOf(anlage_id: number) {
    const found = await openRecord(this.db, ANLAGE, anlage_id);
    if (!found) return undefined;
    const { record, place } = found;
    return {
      place: { ...place, etage_id: 0, raum_id: 0 },
      given: { anlage_id, tech_id: record.tech_id },
    };
  }
}
